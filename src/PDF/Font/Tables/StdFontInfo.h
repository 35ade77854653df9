#pragma once

#include "PDF/Font/Font.h"
#include "PDF/Font/Tables/GlyphNames.h"
#include "PDF/Font/Tables/GlyphWidthTable.h"

namespace vnx::PDF::Fnt {

/// The published facts of a standard font; its metrics are thousandths of an em.
struct StdFontInfo {
    const char* name;
    const GlyphNames& encoding;
    int16_t ascent;
    int16_t descent;
    int16_t bbox[4];
    GlyphWidthTable widths;
};

/// Throws for `e_null`.
const StdFontInfo& GetBase14Font(Font::StandardType1Font type);

/// The standard font that documents mean by a name such as "Arial,Bold" or "TimesNewRomanPS-ItalicMT", or `e_null`.
Font::StandardType1Font GetStandardFontType(const char* name);

}  // namespace vnx::PDF::Fnt
