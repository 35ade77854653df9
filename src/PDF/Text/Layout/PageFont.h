#pragma once

#include <array>
#include <string>
#include <unordered_map>

#include "Common/CommonRect.h"
#include "PDF/Font/Font.h"

namespace vnx::PDF {

class GlyphBoxCache;

/// What text extraction needs to know of the glyphs that one page shows of a font, without a lock for each letter.
class PageFont {
public:
    struct Glyph {
        uint32_t char_code;
        CommonRect cell;      ///< see `GlyphBoxCache::GetGlyphCellBox`
        double overhang;      ///< the part of the cell's width that lies beyond the advance, from 0 to 1
        std::u16string text;  ///< never empty, and sound UTF-16
        bool has_ink;         ///< otherwise the cell means nothing
        bool is_blank;        ///< it parts words and is no part of them
        bool is_unknown;      ///< the font doesn't say what it means
    };

    /// Brackets can be told by what they look like; see `TellShownBracket`.
    PageFont(const Font& font, GlyphBoxCache& boxes, bool tells_shown_brackets);

    const Glyph& GetGlyph(uint32_t char_code) {
        const Glyph*& recent = m_recent[char_code % m_recent.size()];
        if (!recent || recent->char_code != char_code)
            recent = &Find(char_code);
        return *recent;
    }

    /// Maps glyph units to text space at a font size of 1.
    const Common::Matrix2D& GetMatrix() const { return m_matrix; }
    /// How large it looks at a font size of 1. Type 3 fonts made of bitmaps often count in pixels instead of ems.
    double GetApparentSize() const { return m_apparent_size; }
    /// Around the cells with ink that were asked for; all zeros while there is none.
    const CommonRect& GetBox() const { return m_box; }
    bool HasInk() const { return m_box != CommonRect(); }

private:
    const Glyph& Find(uint32_t char_code);

    Font m_font;
    GlyphBoxCache& m_boxes;
    const bool m_tells_shown_brackets;
    std::unordered_map<uint32_t, Glyph> m_glyphs;
    std::array<const Glyph*, 256> m_recent{};
    CommonRect m_box;
    /// Then its glyph units are thousandths of an em here: nobody looks for the other font unless its ink counts.
    bool m_needs_stand_in;
    Common::Matrix2D m_matrix;
    double m_apparent_size;
};

}  // namespace vnx::PDF
