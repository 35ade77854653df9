#pragma once

#include <optional>
#include <string>
#include <unordered_map>

#include "DLA/Reading/PageElements.h"
#include "DLA/Reading/PaintColors.h"
#include "PDF/Text/SpanText.h"
#include "PDF/Text/TextState.h"

namespace vnx::DLA {

/// Cuts the text of a page into words: where a glyph has no ink, or is hidden by the clip.
class TextNodeReader {
public:
    /// Unseen text lies over a scan, for those who search it. Its fonts often have no glyphs, or one for all letters,
    /// so that only its widths and its meaning count, and nobody needs to get them.
    TextNodeReader(pdf2html::ResourceTracker& resources, PaintColors& colors, PageElements& page,
                   bool is_unseen = false)
        : m_resources(resources), m_colors(colors), m_page(page), m_is_unseen(is_unseen) {}

    /// `hidden` tells for each character whether nobody can see it; it is empty when all may show.
    void ReadText(const PDF::Element& text, const CommonRect& clip, const std::vector<bool>& hidden);
    // Around marked content
    void BeginSpan(PDF::SpanText text);
    void EndSpan() { m_span = PDF::SpanText(); }

private:
    struct Character {
        std::optional<CommonRect> ink;  ///< in glyph units
        std::u16string text;
        uint32_t rtl_count = 0;
    };
    struct FontInfo {
        bool is_italic = false;
        double weight = 0;
        CommonRect box;             ///< around the ink of all its glyphs that the page has
        bool has_few_boxes = true;  ///< so that they tell little of its height
        std::unordered_map<uint32_t, Character> characters;
    };
    /// The word that is being read.
    struct Word {
        std::u16string text;
        std::optional<CommonRect> box;  ///< in text space
        Point origin;                   ///< of its first glyph, there too
        PDF::CharData last;
        double glyph_height = 0, ink_bottom = 0, ink_top = 0;
        uint32_t rtl_count = 0;
    };

    /// A character that may be an accent, and its middle on the page.
    struct Accent {
        char16_t unit;
        Point middle;
    };

    FontInfo& GetFont(const PDF::Font& font);
    const Character& GetCharacter(FontInfo& font, const PDF::CharData& c);
    std::optional<CommonRect> FindInk(uint32_t char_code) const;
    CommonRect MeasureGlyph(const FontInfo& font, const CommonRect& ink, const PDF::CharData& c,
                            Common::Matrix2D glyph_matrix) const;
    void AddMeaning(std::u16string_view text, uint32_t rtl_count);
    /// The letter with the accent that was drawn right before it, which is taken back; empty without one.
    std::u16string JoinAccent(std::u16string_view letter, const CommonRect& box);
    void MeasureOverhang(const Word& word, TextNode& node) const;
    bool JoinPiece(const TextNode& piece, Point line_end);
    bool GoesOn(Point way, double size) const;
    void Append(TextNode& word, const TextNode& piece, bool is_bar) const;
    void CloseWord(const TextStyle& style, const RegionColor& color);

    pdf2html::ResourceTracker& m_resources;
    PaintColors& m_colors;
    PageElements& m_page;
    const bool m_is_unseen;
    std::unordered_map<uint64_t, FontInfo> m_fonts;  // by serial number
    PDF::TextState m_state;
    Word m_word;
    std::optional<Accent> m_accent;  ///< the last character
    PDF::SpanText m_span;
    bool m_is_span_told = false;   ///< by the first of its glyphs
    bool m_follows_blank = false;  ///< the word, or the next one
    Point m_pen;                   ///< where the last word ends on the page
    bool m_pen_is_at_mark = false;
    std::optional<Point> m_pen_before_marks;  ///< where marks stand as a word of their own until their letter comes
};

}  // namespace vnx::DLA
