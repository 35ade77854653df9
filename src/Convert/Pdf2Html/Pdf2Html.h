#pragma once

#include "Common/Export.h"
#include "Common/UString.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

class PDFDoc;

/// Turns documents into web pages that look like theirs, with text that can be selected.
class VNX_API Pdf2Html {
public:
    Pdf2Html() = delete;

    /// One page for each, in a folder with their pictures, styles and fonts. `options` is a dictionary with the keys
    /// that Convert/Pdf2Html/HtmlOptions.h lists, or null. The document stays as it is.
    static void ToWebPages(const PDFDoc& doc, const UString& folder, const SDF::Obj* options = nullptr);
};

}  // namespace vnx::PDF
