#pragma once

#include "Common/UString.h"
#include "PDF/PDFDoc.h"

namespace vnx::PDF {

/// Plain texts in UTF-8, UTF-16 or UTF-32 become pages of US letter size: source code and XML in fixed pitch.
class Text2PDF {
public:
    Text2PDF() = delete;

    enum Style { e_prose, e_code };

    /// Appends the pages. Throws when the file is no text.
    static void Convert(PDFDoc& doc, const UString& filename);
    static void Convert(PDFDoc& doc, std::string_view file, Style style);

    /// The text of a file in UTF-8. What is no Unicode, and in none of the encodings that `ICU::GuessCodePage`
    /// knows, is taken for Windows-1252.
    static std::string Decode(std::string_view bytes);
};

}  // namespace vnx::PDF
