#include "PDF2SVG/SvgFont.h"

#include <cmath>

#include "Common/XMLEscape.h"
#include "PDF/Content/TextOutline.h"
#include "PDF2SVG/SvgMarkup.h"
#include "SDF/Damage.h"

namespace vnx::pdf2svg {
namespace {

using pdf2xps::XPSFont;

void AppendGlyph(const PDF::Font& font, uint32_t char_code, double scale, std::string& out) {
    AppendAttribute("horiz-adv-x", std::trunc(std::abs(font.GetWidth(char_code) * scale)), out);
    PDF::PathData outline;
    font.GetGlyphPath(char_code, outline.operators, outline.points, /*conics2cubics=*/false);
    outline.Transform({1, 0, 0, -1, 0, 0});
    AppendPath(outline.operators, outline.points, out);
    out += "/>\n";
}

void AppendType3Glyph(const PDF::Font& font, uint32_t char_code, const std::string& content, std::string& out) {
    const Common::Matrix2D matrix = font.GetType3FontMatrix();
    AppendAttribute("horiz-adv-x", std::abs(matrix.m_a * font.GetWidth(char_code) + matrix.m_h), out);
    out += ">\n<g";
    AppendTransform(matrix, out);
    out += ">\n" + content + "</g>\n</glyph>\n";
}

}  // namespace

std::string MakeSvgFont(const XPSFont& written, const std::string& family,
                        const std::function<std::string(SDF::Obj* procedure)>& draw_glyph) {
    const PDF::Font font(written.font_dict);
    const bool is_type3 = written.IsType3();
    const double scale = is_type3 ? 1 : font.GetUnitsPerEm() / 1000.0;
    std::string out = "<font";
    AppendAttribute("horiz-adv-x", std::abs(font.GetMissingWidth()), out);
    out += ">\n<font-face";
    AppendAttribute("font-family", family, out);
    if (is_type3) {
        AppendAttribute("units-per-em", 1, out);
    } else {
        AppendAttribute("units-per-em", font.GetUnitsPerEm(), out);
        AppendAttribute("ascent", font.GetAscent(), out);
        AppendAttribute("descent", font.GetDescent(), out);
    }
    out += ">\n<font-face-src><font-face-name name=\"" + family + "\"/></font-face-src>\n</font-face>\n<missing-glyph";
    AppendAttribute("horiz-adv-x", std::abs(font.GetMissingWidth() * scale), out);
    out += "/>\n";

    for (const auto& [char_code, record] : written.chars) {
        SDF::Obj* const procedure = is_type3 ? font.GetType3GlyphStream(char_code) : nullptr;
        if (is_type3 && !procedure)
            continue;
        std::string glyph =
            "<glyph unicode=\"" + Common::XMLEscapeToUtf8(UString(std::u16string(1, record.cmap_code))) + "\"";
        if (SDF::SurviveDamage(*written.font_dict, [&, code = char_code] {
                if (is_type3)
                    AppendType3Glyph(font, code, draw_glyph(procedure), glyph);
                else
                    AppendGlyph(font, code, scale, glyph);
            }))
            out += glyph;
    }
    return out + "</font>\n";
}

}  // namespace vnx::pdf2svg
