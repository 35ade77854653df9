#include "PDF/Content/RunOperation.h"

#include "Common/Numeric.h"
#include "PDF/Content/ExtGState.h"

namespace vnx::PDF {
namespace {

enum Painting : unsigned { e_closed = 1, e_stroked = 2, e_filled = 4, e_even_odd = 8 };

void PaintPath(ElementBuilderImpl& element, unsigned painting) {
    if (painting & e_closed)
        element.ClosePath();
    element.SetPathStroke(painting & e_stroked);
    element.SetPathFill(painting & e_filled);
    if (painting & e_filled)
        element.SetWindingFill(!(painting & e_even_odd));
    element.EndPath();
}

void SetColorSpace(ElementBuilderImpl& element, GState::Side side, const Operation& operation, ResourceCache& cache) {
    if (operation.owner)
        element.SetColorSpace(side, ColorSpace(operation.object), operation.owner);
    else
        element.SetColorSpace(side, cache.GetColorSpace(operation.object));
}

void SetPattern(ElementBuilderImpl& element, GState::Side side, const Operation& operation, int level) {
    element.SetPattern(side, PatternColor(operation.object, level), operation.numbers);
}

Common::Matrix2D ToMatrix(const double* n) { return {n[0], n[1], n[2], n[3], n[4], n[5]}; }

}  // namespace

void RunOperation(const Operation& operation, ElementBuilderImpl& element, ResourceCache& cache, int level) {
    using enum Operator;
    using Common::SaturateCast;
    GStateImpl& state = element.State();
    const std::span<const double> numbers = operation.numbers;
    const double* n = numbers.data();

    // clang-format off
    switch (operation.op) {
        case e_none:
            return;
        case e_save:
            return element.PushState();
        case e_restore:
            return element.PopState();
        case e_concat:
            return state.Concat(ToMatrix(n));
        case e_line_width:
            return state.SetLineWidth(n[0]);
        case e_line_cap:
            return state.SetLineCap(GState::LineCap{SaturateCast<int>(n[0])});
        case e_line_join:
            return state.SetLineJoin(GState::LineJoin{SaturateCast<int>(n[0])});
        case e_miter_limit:
            return state.SetMiterLimit(n[0]);
        case e_flatness:
            return state.SetFlatness(n[0]);
        case e_dash:
            return state.SetDashPattern({numbers.begin(), numbers.end() - 1}, numbers.back());
        case e_intent:
            return state.SetRenderingIntent(RenderingIntent{SaturateCast<int>(n[0])});
        case e_ext_gstate:
            return LoadExtGState(state, *operation.object, cache);

        case e_move_to:
            return element.MoveTo(n[0], n[1]);
        case e_line_to:
            return element.LineTo(n[0], n[1]);
        case e_curve_to:
            return element.CurveTo(n[0], n[1], n[2], n[3], n[4], n[5]);
        case e_curve_to_v:
            return element.CurveTo(element.GetCurrentPoint().x, element.GetCurrentPoint().y, n[0], n[1], n[2], n[3]);
        case e_curve_to_y:
            return element.CurveTo(n[0], n[1], n[2], n[3], n[2], n[3]);
        case e_rect:
            return element.Rect(n[0], n[1], n[2], n[3]);
        case e_close_path:
            return element.ClosePath();

        case e_stroke:
            return PaintPath(element, e_stroked);
        case e_close_stroke:
            return PaintPath(element, e_closed | e_stroked);
        case e_fill:
            return PaintPath(element, e_filled);
        case e_even_odd_fill:
            return PaintPath(element, e_filled | e_even_odd);
        case e_fill_stroke:
            return PaintPath(element, e_filled | e_stroked);
        case e_even_odd_fill_stroke:
            return PaintPath(element, e_filled | e_even_odd | e_stroked);
        case e_close_fill_stroke:
            return PaintPath(element, e_closed | e_filled | e_stroked);
        case e_close_even_odd_fill_stroke:
            return PaintPath(element, e_closed | e_filled | e_even_odd | e_stroked);
        case e_end_path:
            return PaintPath(element, 0);
        case e_clip:
        case e_even_odd_clip:
            element.SetPathClip(true);
            return element.SetClipWindingFill(operation.op == e_clip);

        case e_begin_text:
            return element.BeginText();
        case e_end_text:
            return element.EndText();
        case e_char_spacing:
            return state.SetCharSpacing(n[0]);
        case e_word_spacing:
            return state.SetWordSpacing(n[0]);
        case e_horizontal_scale:
            return state.SetHorizontalScale(n[0]);
        case e_leading:
            return state.SetLeading(n[0]);
        case e_text_rise:
            return state.SetTextRise(n[0]);
        case e_text_render_mode:
            return state.SetTextRenderMode(GState::TextRenderingMode{SaturateCast<int>(n[0])});
        case e_font:
            return state.SetFont(cache.GetFont(operation.object), n[0]);
        case e_text_matrix:
            return element.SetTextObjectMatrix(ToMatrix(n));
        case e_next_line:
            return element.NextTextLine();
        case e_move_line:
            return element.MoveTextLine(n[0], n[1]);
        case e_move_line_set_leading:
            state.SetLeading(-n[1]);
            return element.MoveTextLine(n[0], n[1]);
        case e_show_text:
            return element.SetTextElement(operation.text[0].text);
        case e_show_text_array:
            return element.SetTextArray(operation.text);
        case e_next_line_show:
            return element.NextLineShowText(operation.text[0].text);
        case e_next_line_show_spaced:
            state.SetWordSpacing(n[0]);
            state.SetCharSpacing(n[1]);
            return element.NextLineShowText(operation.text[0].text);
        case e_glyph_width:
        case e_glyph_width_and_box:
            return element.SetGlyphWidth({n[0], n[1]});

        case e_stroke_color_space:
            return SetColorSpace(element, GState::e_stroke, operation, cache);
        case e_fill_color_space:
            return SetColorSpace(element, GState::e_fill, operation, cache);
        case e_stroke_device_color:
            return element.SetDeviceColor(GState::e_stroke, numbers);
        case e_fill_device_color:
            return element.SetDeviceColor(GState::e_fill, numbers);
        case e_stroke_color:
            return element.SetColor(GState::e_stroke, numbers);
        case e_fill_color:
            return element.SetColor(GState::e_fill, numbers);
        case e_stroke_pattern:
            return SetPattern(element, GState::e_stroke, operation, level);
        case e_fill_pattern:
            return SetPattern(element, GState::e_fill, operation, level);

        case e_shading:
            return element.SetShading(operation.object);
        case e_xobject:
            return element.BindXObject(operation.object);
        case e_inline_image:
            return element.SetInlineImage(operation.image);

        case e_begin_marked_content:
            return element.BeginMarkedContent(operation.tag, operation.object, operation.owner);
        case e_marked_content_point:
            return element.MarkedContentPoint(operation.tag, operation.object, operation.owner);
        case e_end_marked_content:
            return element.EndMarkedContent();
    }
    // clang-format on
}

}  // namespace vnx::PDF
