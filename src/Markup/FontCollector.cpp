#include "Markup/FontCollector.h"

#include <algorithm>
#include <cmath>

#include "SDF/Damage.h"

namespace vnx::pdf2html {

void FontCollector::MeasureText(const PDF::Element& text) {
    const PDF::Font& font = text.GetGState()->GetFont();
    if (font.GetType() != PDF::Font::e_Type3)
        for (const PDF::CharData& character : text.GetChars())
            AddGlyph(font, character);
    NoteMissingLetters(text);
}

pdf2xps::PDF2XPSFontMap::UsedChar FontCollector::AddGlyph(const PDF::Font& font, const PDF::CharData& character) {
    const auto used = m_resources.AddGlyph(font, character.char_code, static_cast<int>(character.bytes));
    if (const auto [glyph, is_new] = m_glyphs.try_emplace(&used.record); is_new)
        glyph->second = Measure(font, character.char_code, m_extents[used.font.index]);
    return used;
}

bool FontCollector::Measure(const PDF::Font& font, uint32_t char_code, Extent& extent) {
    bool has_outline = false;
    SDF::SurviveDamage(
        [&] { has_outline = font.GetGlyphPath(char_code, m_outline.operators, m_outline.points, true); });
    if (!has_outline || m_outline.points.empty())
        return false;
    // As the font is written: see HtmlOpenTypeCreator.
    for (size_t i = 1; i < m_outline.points.size(); i += 2) {
        const double y = std::trunc(-m_outline.points[i]);
        extent.ascent = std::max(extent.ascent, y);
        extent.descent = std::min(extent.descent, y);
    }
    return true;
}

}  // namespace vnx::pdf2html
