#include "PDF/Text/Layout/PageFont.h"

#include <algorithm>
#include <cmath>

#include "Common/Unicode.h"
#include "PDF/Font/Subst/AbsentFonts.h"
#include "PDF/Text/BracketShape.h"
#include "PDF/Text/Characters.h"
#include "PDF/Text/GlyphBoxCache.h"
#include "PDF/Text/TextQuad.h"

namespace vnx::PDF {
namespace {

constexpr int e_max_units = 10;
constexpr char16_t e_no_character = 0xFFFE;
constexpr char16_t e_replacement = 0xFFFD;

void MendSurrogates(std::u16string& text) {
    for (size_t i = 0; i < text.size(); ++i) {
        if (Uni::IsHighSurrogate(text[i]) && Uni::IsLowSurrogate(text[i + 1]))
            ++i;
        else if (Uni::IsSurrogate(text[i]) || text[i] == 0)
            text[i] = e_replacement;
    }
}

double EstimateSize(const Font& font) {
    if (font.GetType() != Font::e_Type3)
        return 1;
    double widest = 0;
    for (uint32_t char_code = 0; char_code < 256; ++char_code)
        widest = std::max(widest, std::abs(font.GetWidth(char_code) * font.GetType3FontMatrix().m_a));
    return widest > 0 && (widest < 0.2 || widest > 2) ? widest : 1;
}

}  // namespace

PageFont::PageFont(const Font& font, GlyphBoxCache& boxes, bool tells_shown_brackets)
    : m_font(font),
      m_boxes(boxes),
      m_tells_shown_brackets(tells_shown_brackets),
      m_needs_stand_in(font.GetType() == Font::e_Type0 && !font.IsEmbedded()),
      m_matrix(m_needs_stand_in ? Common::Matrix2D(0.001, 0, 0, -0.001, 0, 0) : GetGlyphUnitMatrix(font)),
      m_apparent_size(EstimateSize(font)) {}

const PageFont::Glyph& PageFont::Find(uint32_t char_code) {
    if (const auto known = m_glyphs.find(char_code); known != m_glyphs.end())
        return known->second;

    Glyph glyph{};
    glyph.char_code = char_code;
    char16_t units[e_max_units] = {e_no_character};
    int count = 0;
    bool is_mapped = m_font.MapToUnicode(char_code, units, e_max_units, count) && count > 0;
    if (const char32_t drawn = is_mapped ? 0 : Fnt::GetDrawnCharacter(m_font, char_code)) {
        count = Uni::CodePoint_to_UTF16Nat(drawn, units, e_max_units);
        is_mapped = true;
    }
    glyph.is_unknown = !is_mapped || units[0] < ' ';
    glyph.text.assign(units, std::max(count, 1));
    MendSurrogates(glyph.text);
    if (m_tells_shown_brackets)
        TellShownBracket(m_font, char_code, glyph.text);

    // Finding and opening a stand-in for a composite font takes longer than reading a small document, and its ink says
    // no more about ideographs than their metrics do.
    const bool goes_by_metrics = m_needs_stand_in && !glyph.is_unknown;
    glyph.has_ink = !goes_by_metrics && m_boxes.GetGlyphCellBox(m_font, char_code, glyph.cell);
    if (glyph.has_ink) {
        const double advance = GetGlyphUnitAdvance(m_font, char_code);
        glyph.overhang = advance > 0 ? 1 - advance / glyph.cell.x2 : 0;
        if (m_needs_stand_in) {
            const double scale = 1000.0 / m_font.GetUnitsPerEm();
            glyph.cell = {glyph.cell.x1 * scale, glyph.cell.y1 * scale, glyph.cell.x2 * scale, glyph.cell.y2 * scale};
        }
    }
    // What the font leaves unexplained comes back as its code. With ink, that is no tab.
    const bool is_code = glyph.has_ink && is_mapped && units[0] < ' ' && units[0] == char_code;
    glyph.is_blank = !is_code && std::ranges::all_of(glyph.text, PDF::IsBlank);
    if (glyph.has_ink && !glyph.is_blank)
        m_box = HasInk() ? UniteBoxes(m_box, glyph.cell) : glyph.cell;
    return m_glyphs.emplace(char_code, std::move(glyph)).first->second;
}

}  // namespace vnx::PDF
