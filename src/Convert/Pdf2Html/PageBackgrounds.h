#pragma once

#include <optional>
#include <vector>

#include "Convert/Pdf2Html/HtmlOptions.h"
#include "PDF/OCG/Context.h"
#include "PDF/PDFDoc.h"

namespace vnx::pdf2html {

/// As a viewer would show them. None for a document without layers.
std::optional<PDF::OCG::Context> GetInitialLayers(const PDF::PDFDoc& doc);

/// Makes the pictures that lie behind the text of pages.
class PageBackgrounds {
public:
    struct Picture {
        std::vector<uint8_t> file;  ///< JPEG or PNG
        PDF::Rect region;           ///< of the page, that it covers
        bool shows_text;            ///< the whole page was drawn
    };

    PageBackgrounds(PDF::PDFDoc& doc, const HtmlOptions& options) : m_doc(doc), m_options(options) {}

    Picture Make(int page_num);

private:
    PDF::PDFDoc& m_doc;
    const HtmlOptions& m_options;
};

}  // namespace vnx::pdf2html
