#pragma once

#include <cstdint>
#include <vector>

#include "PDF/Page.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Download {

class LinearHandler;

/// Lets a document that is still arriving show all its pages at once. An empty page covers each that isn't here yet,
/// and a plain catalog the file's own, which leads to much that may be missing. Nothing of it is ever saved.
///
/// Whoever calls this has the document for itself.
class PlaceholderPages {
public:
    explicit PlaceholderPages(SDF::SDFDoc& doc) : m_doc(doc) {}

    /// Without a handler, and with one whose page numbers can't be true, no page shows before `Remove`: then it returns
    /// false.
    bool Put(const LinearHandler* handler);
    bool ArePut() const { return mp_own_catalog != nullptr; }

    /// Uncovers a page that has arrived, and returns its object number; 0 if there is nothing new to show.
    uint32_t ShowPage(int page_num);
    /// Of the file's catalog, once what it leads to is here.
    void ShowCatalogEntry(SDF::DictKey key);
    /// All has arrived: from now on the document is what the file says.
    void Remove();

private:
    SDF::Indirect& AddTemporary(SDF::ObjPtr obj);

    SDF::SDFDoc& m_doc;
    SDF::Indirect* mp_catalog = nullptr;
    SDF::Obj* mp_own_catalog = nullptr;
    std::vector<SDF::Indirect*> m_pages;  ///< Null once a page shows.
    bool m_has_own_numbers = false;       ///< The pages are covered, each under its own number.
    std::vector<SDF::Indirect*> m_temporary;
};

/// What a host has put on a page before that arrived.
std::vector<SDF::ObjPtr> TakeAnnots(const SDF::Obj& placeholder);
void PutAnnots(Page page, const std::vector<SDF::ObjPtr>& annots);

}  // namespace vnx::PDF::Download
