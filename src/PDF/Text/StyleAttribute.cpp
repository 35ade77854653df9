#include "PDF/Text/StyleAttribute.h"

#include "Common/HexText.h"
#include "Common/NumberText.h"

namespace vnx::PDF {

std::string FormatStyleAttribute(const TextExtractor::Style& style, std::string_view font_family) {
    uint8_t rgb[3];
    style.GetColor(rgb);

    // Yes, the mark "sans-serif" stands on fonts with serifs: those who read this go by it.
    return "font-family:" + std::string(font_family) + "; font-size:" + Common::FormatGeneral(style.GetFontSize()) +
           (style.IsSerif() ? "; sans-serif; color: #" : "; color: #") + Common::ToHex(rgb) + ';';
}

}  // namespace vnx::PDF
