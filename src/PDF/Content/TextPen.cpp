#include "PDF/Content/TextPen.h"

namespace vnx::PDF {

Point GetPenBefore(const Element& text, const CharData& character) {
    const GState& state = *text.GetGState();
    Point pen{character.x, character.y};
    if (state.GetFont().GetType() == Font::e_Type0 && !state.GetFont().IsHorizontalMode()) {
        Point shift{0, 0};
        state.GetFont().GetVerticalAdvance(character.char_code, shift.x, shift.y);
        const double scale = state.GetFontSize() / 1000;
        pen = {pen.x + shift.x * scale * state.GetHorizontalScale() / 100, pen.y + shift.y * scale};
    }
    return pen;
}

}  // namespace vnx::PDF
