#include "PDF/Font/Tables/StdFontInfo.h"

#include <string>

#include "Common/Ascii.h"
#include "Common/Exception.h"
#include "PDF/Font/FontName.h"

namespace vnx::PDF::Fnt {
namespace {

#include "PDF/Font/Tables/GlyphWidths.inc"

// clang-format off
constexpr StdFontInfo standard_fonts[] = {
    {"Times-Roman", standard_encoding, 683, -217, {-168, -218, 1000, 898}, {latin_names, times_roman_widths}},
    {"Times-Bold", standard_encoding, 683, -217, {-168, -218, 1000, 935}, {latin_names, times_bold_widths}},
    {"Times-Italic", standard_encoding, 683, -217, {-169, -217, 1010, 883}, {latin_names, times_italic_widths}},
    {"Times-BoldItalic", standard_encoding, 683, -217, {-200, -218, 996, 921}, {latin_names, times_bold_italic_widths}},
    {"Helvetica", standard_encoding, 718, -207, {-166, -225, 1000, 931}, {latin_names, helvetica_widths}},
    {"Helvetica-Bold", standard_encoding, 718, -207, {-170, -228, 1003, 962}, {latin_names, helvetica_bold_widths}},
    {"Helvetica-Oblique",
     standard_encoding,
     718,
     -207,
     {-170, -225, 1116, 931},
     {latin_names, helvetica_oblique_widths}},
    {"Helvetica-BoldOblique",
     standard_encoding,
     718,
     -207,
     {-174, -228, 1114, 962},
     {latin_names, helvetica_bold_oblique_widths}},
    {"Courier", standard_encoding, 629, -157, {-23, -250, 715, 805}, {latin_names, courier_widths}},
    {"Courier-Bold", standard_encoding, 629, -157, {-113, -250, 749, 801}, {latin_names, courier_bold_widths}},
    {"Courier-Oblique", standard_encoding, 629, -157, {-27, -250, 849, 805}, {latin_names, courier_oblique_widths}},
    {"Courier-BoldOblique",
     standard_encoding,
     629,
     -157,
     {-57, -250, 869, 801},
     {latin_names, courier_bold_oblique_widths}},
    {"Symbol", symbol_encoding, 1010, -293, {-180, -293, 1090, 1010}, {symbol_names, symbol_widths}},
    {"ZapfDingbats",
     zapf_dingbats_encoding,
     820,
     -143,
     {-1, -143, 981, 820},
     {zapf_dingbats_names, zapf_dingbats_widths}},
};
// clang-format on

/// A family's four styles follow its regular one in the order bold, italic, bold italic.
constexpr struct {
    std::string_view family;
    Font::StandardType1Font regular;
} aliases[] = {
    {"arial",             Font::e_helvetica    },
    {"arialmt",           Font::e_helvetica    },
    {"helvetica",         Font::e_helvetica    },
    {"courier",           Font::e_courier      },
    {"couriernew",        Font::e_courier      },
    {"couriernewpsmt",    Font::e_courier      },
    {"times",             Font::e_times_roman  },
    {"timesroman",        Font::e_times_roman  },
    {"timesnewroman",     Font::e_times_roman  },
    {"timesnewromanps",   Font::e_times_roman  },
    {"timesnewromanpsmt", Font::e_times_roman  },
    {"symbol",            Font::e_symbol       },
    {"symbolmt",          Font::e_symbol       },
    {"zapfdingbats",      Font::e_zapf_dingbats},
};

bool RemoveWord(std::string& text, std::string_view word) {
    const size_t place = text.find(word);
    if (place != text.npos)
        text.erase(place, word.size());
    return place != text.npos;
}

}  // namespace

const StdFontInfo& GetBase14Font(Font::StandardType1Font type) {
    VNX_CHECK(static_cast<size_t>(type) < std::size(standard_fonts), "The font is not Standard Font");
    return standard_fonts[type];
}

Font::StandardType1Font GetStandardFontType(const char* name) {
    std::string family = Ascii::ToLowerCase(KeepLettersAndDigits(name ? name : ""));
    const bool bold = RemoveWord(family, "bold");
    const bool italic = RemoveWord(family, "italic") | RemoveWord(family, "oblique");
    for (const auto& alias : aliases) {
        if (alias.family == family)
            return alias.regular >= Font::e_symbol
                       ? alias.regular
                       : static_cast<Font::StandardType1Font>(alias.regular + (bold ? 1 : 0) + (italic ? 2 : 0));
    }
    return Font::e_null;
}

}  // namespace vnx::PDF::Fnt
