#pragma once

#include <optional>
#include <vector>

#include "Convert/OutputOptions.h"
#include "PDF/Flatten/FlattenerImpl.h"
#include "PDF/PDFDoc.h"

namespace vnx::pdf2html {

/// Makes the pictures that lie behind the text of pages.
class PageBackgrounds {
public:
    struct Picture {
        std::vector<uint8_t> file;  ///< JPEG or PNG
        PDF::Rect region;           ///< of the page, that it covers
        bool shows_text;            ///< the whole page was drawn
    };

    /// Works on the document, page by page.
    PageBackgrounds(PDF::PDFDoc& doc, const PDF::HTMLOutputOptions& options);

    /// None for a page that needs no picture. Afterwards the page's content holds no graphics, and text that the
    /// picture shows is invisible. Pages must be asked for in their order.
    std::optional<Picture> Make(int page_num);

private:
    Picture Draw(const PDF::Page& page) const;

    const PDF::PDFDoc& m_doc;
    const PDF::HTMLOutputOptions& m_options;
    PDF::FlattenerImpl m_flattener;
    PDF::PageIterator m_page;
};

}  // namespace vnx::pdf2html
