#pragma once

#include <functional>
#include <optional>

#include "Common/Boxes.h"
#include "PDF/Element.h"
#include "PDF/Geometry/PathBounds.h"

namespace vnx::PDF {

class GlyphOutlineCache;

/// Maps glyph units to text space at a font size of 1. They are those of `Font::GetGlyphPath`, or the glyph space of a
/// Type 3 font.
Common::Matrix2D GetGlyphUnitMatrix(const Font& font);
/// The height of the letters in text space, at a font size of 1.
double GetLetterSize(const Font& font);
/// Maps the glyph units of a text element's font to text space, for a glyph at the origin.
Common::Matrix2D GetGlyphMatrix(const Element& text);

/// The box around the glyphs of a text element, in the space that its CTM maps into. `get_box(char_code)` gives that of
/// one glyph in its units, or none.
template <class GetBox>
std::optional<CommonRect> UniteGlyphBoxes(const Element& text, GetBox get_box) {
    const Common::Matrix2D glyph_matrix = GetGlyphMatrix(text), from_text_space = text.GetCTM() * text.GetTextMatrix();
    std::optional<CommonRect> united;
    for (const CharData& c : text.GetChars()) {
        if (const std::optional<CommonRect> glyph = get_box(c.char_code)) {
            Common::Matrix2D placed = glyph_matrix;
            placed.Translate(c.x, c.y);
            const CommonRect box = TransformRectBBox(from_text_space * placed, *glyph);
            united = UniteBoxes(united.value_or(box), box);
        }
    }
    return united;
}

/// Gives `add` the outline of one glyph after the other, in the space that the CTM maps from. It may change them.
void ForEachGlyphOutline(const Element& text, const std::function<void(PathData&)>& add);

/// The box around the outlines of a text element, without their strokes. False when it has none.
/// Type 3 glyphs have no outlines: for them it is the box that their font declares.
bool GetTextElementOutline(GlyphOutlineCache& glyphs, const Element& text, CommonRect& box);

}  // namespace vnx::PDF
