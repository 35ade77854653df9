#pragma once

#include <vector>

#include "PDF/Pages/PageTreeCache.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

/// Changes a page tree at one position. It goes by the path that led there, since the /Parent entries of real files
/// can't be trusted. Counts stay true, and every page keeps what it inherits.
class PageTreeEditor {
public:
    /// Stands after the last page.
    explicit PageTreeEditor(SDF::SDFDoc& doc);
    /// Stands on the page.
    PageTreeEditor(SDF::SDFDoc& doc, const PageIterator& page);

    /// Links a page that is not in the tree.
    void InsertBefore(SDF::Obj* page);
    void Remove(SDF::Obj* page);

private:
    void MakeNodesIndirect();
    void AddToCounts(int delta);
    void SplitFullNodes();
    void AddNewRoot();

    SDF::SDFDoc& m_doc;
    PageTreeCache& m_counts;
    std::vector<PageIterator::Level> m_path;
};

}  // namespace vnx::PDF
