#pragma once

#include "PDF/PDFDoc.h"

namespace vnx::DLA {

/// A copy of a document with a new logical structure, in which each run of text is a paragraph.
class TaggedCopy {
public:
    explicit TaggedCopy(const PDF::PDFDoc& source);

    /// Text within forms isn't tagged.
    void TagPage(int page_num);
    void Save(const UString& path);

private:
    PDF::PDFDoc m_doc;
};

}  // namespace vnx::DLA
