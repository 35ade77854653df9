#pragma once

#include "DLA/PageStore.h"
#include "PDF/PDFDoc.h"

namespace vnx::DLA {

/// Shows what each step of the analysis has found: a copy of the document for each, with drawings over its pages.
class DebugPages {
public:
    explicit DebugPages(const PDF::PDFDoc& source);

    void Draw(const PageStore& page, int page_num);
    /// As `path_prefix` + "_Paragraphs.pdf" and so on.
    void Save(const UString& path_prefix);

private:
    std::vector<PDF::PDFDoc> m_documents;  ///< In the order of the steps.
};

}  // namespace vnx::DLA
