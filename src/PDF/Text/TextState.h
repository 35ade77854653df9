#pragma once

#include "PDF/Element.h"
#include "PDF/Text/TextStyle.h"

namespace vnx::PDF {

/// The font and geometry of a text element. Keep one for a whole page: what hasn't changed is not worked out again.
struct TextState {
    Font font;
    Font::Type font_type = Font::e_Type1;
    bool is_horizontal = true;
    double width_scale = 0;  ///< from `Font::GetWidth` to ems
    double font_size = 0;
    double horizontal_scale = 0;  ///< 1 is normal
    double ascent = 0;            ///< both in text space
    double descent = 0;
    double pos_adjustment = 0;
    TextStyle style;  ///< text painted with a pattern keeps the colour of the text before it

    Common::Matrix2D matrix;            ///< from text space to page space
    Common::Matrix2D derotated_matrix;  ///< the same, turned so that the text runs to the right
    Point direction{1, 0};              ///< in which it runs on the page
    int orientation = 0;                ///< that angle, either way round, in steps of 3.6 degrees: from 0 to 49

    ColorSpace color_space;  ///< with `color`, what the style's colour was converted from
    ColorPt color;
};

/// The angle of a unit vector, as above.
int GetOrientation(const Point& direction);

/// False when the element can't be measured: its matrix or size is zero or beyond all numbers.
bool GetTextElementInfo(const Element& text, TextState& state);

/// The box of a character in text space by the font's metrics, without a look at its glyph.
CommonRect GetGlyphBox(const CharData& c, const TextState& state);

/// Widens a box in text space to the character's origin and advance.
void ExtendBoxByAdvance(const CharData& c, const TextState& state, CommonRect& box);

/// Some writers make the gap between two words, or between the cells of a table, with the character spacing.
/// Spaced-out headings are longer than the one kind, and narrower than the other. Their blanks don't shrink, either.
/// Text over a scan is spaced until it is as wide as the picture of each word.
bool SpacingPartsWords(const Element& text, double em);

}  // namespace vnx::PDF
