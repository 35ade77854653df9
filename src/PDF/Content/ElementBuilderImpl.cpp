/*
 * Keeps the graphics state, path, pen and text of one level of content, and turns calls into state
 * changes or finished elements. An element is finished by Complete, which sets its type and the
 * ready flag; path segments leave that flag alone, so a path grows until EndPath. BeginElement
 * clears what the last element left, then shows the next string if a text array isn't used up, so
 * one array can feed several rounds. The state pointer leads into the stack, so whatever pushes,
 * pops or resets must point it anew.
 */
#include "PDF/Content/ElementBuilderImpl.h"

#include <algorithm>

#include "Common/Limits.h"
#include "PDF/Content/DefaultColorSpaces.h"

namespace vnx::PDF {

// State() dereferences the pointer that Reset sets, so Reset has to run before anything else.
ElementBuilderImpl::ElementBuilderImpl() { Reset(); }

void ElementBuilderImpl::Reset(const GStateImpl* state, const Common::Matrix2D* ctm) {
    mp_state = state ? &m_states.Reset(*state) : &m_states.Reset(GStateImpl());
    if (ctm)
        State().SetCTM(*ctm);
    // The stack holds the current state as well as the saved ones, hence one more.
    m_max_states = Common::Limits::e_max_saved_states + 1;
    m_refused_pushes = 0;

    m_type = e_null;
    m_is_ready = false;
    m_is_visible = true;
    m_is_clip = m_is_stroked = m_is_filled = false;
    m_path.Clear();
    m_current_point = m_subpath_start = m_glyph_width = {};

    SetTextObjectMatrix({});
    m_has_text_matrix = false;
    m_text = {};
    m_text_items = {};
    m_chars.clear();
    m_pos_adjustment = 0;

    mp_inline_image.reset();
    // Default spaces, struct owner and visibility don't survive a reset, so a caller has to set
    // them after it.
    mp_default_spaces.reset();
    mp_struct_owner = nullptr;
    ClearMarkedContent();
}

void ElementBuilderImpl::BeginElement() {
    State().BeginElement();
    switch (m_type) {
        case e_path:
            // A path that was begun but not ended is kept, so its segments can be spread over
            // several rounds. The current point stays in either case, for a path that starts
            // without a move.
            if (m_is_ready) {
                m_path.Clear();
                m_is_clip = false;
            }
            break;
        case e_text:
        case e_text_new_line:
            m_has_text_matrix = false;
            m_idle_advance = {};
            m_text = {};
            m_chars.clear();
            m_pos_adjustment = 0;
            break;
        case e_inline_image:
            mp_inline_image.reset();
            break;
        // A point has no end operator that would clear its tag, so that happens here. The tag of a
        // begin is left for EndMarkedContent.
        case e_marked_content_point:
            ClearMarkedContent();
            break;
        default:
            break;
    }
    m_type = e_null;
    m_is_ready = false;
    // This must come last, as it may make a new element ready, which the lines above would wipe
    // out. For [(A) -120 (B)], SetTextArray shows A, and the next round gets here, takes up -120
    // and shows B.
    if (!m_text_items.empty())
        ShowNextArrayItem();
}

void ElementBuilderImpl::PushState() {
    // Refused saves are counted so that their restores can be told from those of real ones. They
    // yield no group element.
    if (m_states.Size() >= m_max_states) {
        ++m_refused_pushes;
        return;
    }
    mp_state = &m_states.Push(State());
    Complete(e_group_begin);
}

void ElementBuilderImpl::PopState() {
    // The refused saves are the innermost, so their restores come first: after two refused saves,
    // two restores leave the stack alone and the third pops it.
    if (m_refused_pushes > 0) {
        --m_refused_pushes;
    } else if (m_states.Size() > 1) {
        // The bottom state is never popped, so there is a current state at all times.
        m_states.Pop();
        mp_state = &m_states.Top();
        Complete(e_group_end);
    }
}

void ElementBuilderImpl::ShareStateLimit(const ElementBuilderImpl& enclosing) {
    constexpr size_t e_least_states = 256;  // a sound form works even on a page that never restores
    // With 1000 states allowed and 100 in use outside, 900 remain; with 300 and 200, the floor
    // lifts 100 to 256.
    m_max_states = std::max(enclosing.m_max_states - enclosing.m_states.Size(), e_least_states);
}

void ElementBuilderImpl::DropSavedStates() {
    // Ends all open saves without group end elements. The bottom state becomes current again, with
    // whatever was changed in it before the first save.
    while (m_states.Size() > 1)
        m_states.Pop();
    mp_state = &m_states.Top();
}

// Colours

ColorSpace ElementBuilderImpl::MapToDefaultColorSpace(const ColorSpace& space) const {
    return mp_default_spaces ? mp_default_spaces->Map(space) : space;
}

void ElementBuilderImpl::SetDefaultColorSpaces(std::shared_ptr<DefaultColorSpaces> spaces) {
    mp_default_spaces = std::move(spaces);
    if (!mp_default_spaces)
        return;
    // The colours in force were set before these spaces were known, so both sides are mapped now.
    // A space that has no default is left untouched.
    for (const GState::Side side : {GState::e_stroke, GState::e_fill}) {
        const ColorSpace mapped = mp_default_spaces->Map(State().GetPaint(side).color_space);
        if (mapped != State().GetPaint(side).color_space)
            State().ReplaceColorSpace(side, mapped);
    }
}

void ElementBuilderImpl::SetColorSpace(GState::Side side, const ColorSpace& space, std::shared_ptr<SDF::Obj> source) {
    State().SetColorSpace(side, MapToDefaultColorSpace(space));
    State().SetColorSpaceSource(side, std::move(source));
}

void ElementBuilderImpl::SetDeviceColor(GState::Side side, std::span<const double> components) {
    State().ReplaceColorSpace(side, MapToDefaultColorSpace(components.size() == 1   ? ColorSpace::CreateDeviceGray()
                                                           : components.size() == 3 ? ColorSpace::CreateDeviceRGB()
                                                                                    : ColorSpace::CreateDeviceCMYK()));
    ColorPt color;
    // Surplus components are dropped, and the rest clamped: 1.5 0 0 becomes 1 0 0 in RGB.
    for (int i = 0; i < std::min<int>(components.size(), color.GetColorantNum()); ++i)
        color.Set(i, std::clamp(components[i], 0.0, 1.0));
    State().SetColor(side, color);
}

void ElementBuilderImpl::SetColor(GState::Side side, std::span<const double> components) {
    const ColorSpace& current = State().GetPaint(side).color_space;
    // The numbers given along with a pattern are a colour in the base space of the pattern space.
    // If that is null, there is no component count to take over.
    const ColorSpace space = current.GetType() == ColorSpace::e_pattern ? current.GetBaseColorSpace() : current;
    ColorPt color;
    if (!space.IsNull())
        color.SetColorantNum(space.GetComponentNum());
    // Values are copied unclamped, as the range depends on the space, and any beyond its component
    // count are dropped.
    std::copy_n(components.begin(), std::min<size_t>(components.size(), color.GetColorantNum()), color.Data());
    State().SetColor(side, color);
}

void ElementBuilderImpl::SetPattern(GState::Side side, PatternColor pattern, std::span<const double> components) {
    // A shading brings its own colour space, which doesn't pass through SetColorSpace, so it is
    // mapped here.
    if (mp_default_spaces && pattern.GetType() == PatternColor::e_shading)
        pattern.SetShadingColorSpace(mp_default_spaces->Map(pattern.GetShading().GetBaseColorSpace()));
    State().SetColor(side, pattern);
    SetColor(side, components);
}

// Paths

void ElementBuilderImpl::MoveTo(double x, double y) {
    m_type = e_path;
    m_path.MoveTo(x, y);
    m_current_point = m_subpath_start = {x, y};
}

void ElementBuilderImpl::EnsurePathStarted() {
    // After a path that ended at (10, 20), a lone line to (30, 40) becomes a move to (10, 20) and
    // the line.
    if (m_path.operators.empty())
        MoveTo(m_current_point.x, m_current_point.y);
}

void ElementBuilderImpl::LineTo(double x, double y) {
    EnsurePathStarted();
    m_path.LineTo(x, y);
    m_current_point = {x, y};
}

void ElementBuilderImpl::CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) {
    EnsurePathStarted();
    m_path.CubicTo(x1, y1, x2, y2, x3, y3);
    m_current_point = {x3, y3};
}

void ElementBuilderImpl::Rect(double x, double y, double width, double height) {
    m_type = e_path;
    m_path.AddRect(x, y, width, height);
    // A rectangle is a closed subpath, so the next segment starts from its first corner.
    m_current_point = m_subpath_start = {x, y};
}

void ElementBuilderImpl::ClosePath() {
    m_current_point = m_subpath_start;
    // Closing twice, or without a path, adds no operator.
    if (!m_path.operators.empty() && m_path.operators.back() != PathData::e_closepath)
        m_path.Close();
}

// Text

void ElementBuilderImpl::BeginText() {
    SetTextObjectMatrix({});
    m_has_text_matrix = false;
    m_new_line_offset = {};
    m_text_length = 0;
    Complete(e_text_begin);
}

void ElementBuilderImpl::EndText() { Complete(e_text_end); }

void ElementBuilderImpl::SetTextObjectMatrix(const Common::Matrix2D& matrix) {
    SetTextMatrix(matrix);
    // These are offsets from the text matrix, so they would be wrong under a new one.
    m_pen = m_line_offset = m_idle_advance = {};
}

void ElementBuilderImpl::MoveTextLine(double tx, double ty) {
    SetNewTextLineOffset(tx, ty);
    // The move counts from the start of the line, not from where its text ended: with the line at
    // (0, 0) and the pen at (50, 0), a move by (0, -12) puts both at (0, -12).
    m_pen = m_line_offset = {m_line_offset.x + tx, m_line_offset.y + ty};
    Complete(e_text_new_line);
}

void ElementBuilderImpl::SetOwnedText(std::span<const uint8_t> text) {
    SetTextData(text);
    SetTextElement(m_text);
}

void ElementBuilderImpl::SetTextElement(std::span<const uint8_t> text) {
    m_pos_adjustment = 0;
    if (State().GetFont())
        ShowText(text);
}

void ElementBuilderImpl::SetTextArray(std::span<const TextArrayItem> items) {
    m_text_items = items;
    ShowNextArrayItem();
}

void ElementBuilderImpl::NextLineShowText(std::span<const uint8_t> text) {
    // The item is a member because the span must stay valid until the next round. The new line is
    // an element of its own, and the next BeginElement shows the text.
    m_line_text = {.text = text, .is_text = true};
    m_text_items = {&m_line_text, 1};
    NextTextLine();
}

void ElementBuilderImpl::ShowText(std::span<const uint8_t> text) {
    m_text = text;
    m_text_start = m_pen;
    UpdateTextMetrics();
    Complete(e_text);
}

void ElementBuilderImpl::ShowNextArrayItem() {
    m_pos_adjustment = 0;
    // Nothing can be shown without a font, so the rest is dropped; otherwise the items would wait
    // for a later round.
    if (!State().GetFont())
        m_text_items = {};
    while (!m_text_items.empty()) {
        const TextArrayItem& item = m_text_items.front();
        // Taken off before it is shown, so that the next round goes on behind it.
        m_text_items = m_text_items.subspan(1);
        if (item.is_text)
            return ShowText(item.text);
        State().MarkChanged(GState::e_text_pos_offset);
        // Numbers in a row add up: 100 and -30 move the next string by 70.
        m_pos_adjustment += item.adjustment;
    }
    const Point pen = m_pen;
    ApplyPosAdjustment();  // numbers behind the last string move the pen too
    // No string follows to carry this move, so it is recorded separately. The adjustment is then
    // cleared, or it would count twice.
    m_idle_advance = {m_idle_advance.x + (m_pen.x - pen.x), m_idle_advance.y + (m_pen.y - pen.y)};
    m_pos_adjustment = 0;
}

// Images, forms, shadings and marked content

void ElementBuilderImpl::SetXObject(SDF::Obj* xobject) {
    Element::SetXObject(xobject);
    m_is_ready = m_type != e_null;
}

void ElementBuilderImpl::SetShading(SDF::Obj* shading) {
    // A shading shares the pointer of the XObjects, so only the type tells them apart.
    mp_xobject = shading;
    Complete(e_shading);
}

void ElementBuilderImpl::SetInlineImage(std::shared_ptr<const InlineImage> image) {
    mp_inline_image = std::move(image);
    Complete(e_inline_image);
}

void ElementBuilderImpl::BeginMarkedContent(std::shared_ptr<SDF::Obj> tag, SDF::Obj* properties,
                                            std::shared_ptr<SDF::Obj> owner) {
    mp_tag = std::move(tag);
    mp_properties = properties;
    mp_owned_properties = std::move(owner);
    Complete(e_marked_content_begin);
}

void ElementBuilderImpl::MarkedContentPoint(std::shared_ptr<SDF::Obj> tag, SDF::Obj* properties,
                                            std::shared_ptr<SDF::Obj> owner) {
    BeginMarkedContent(std::move(tag), properties, std::move(owner));
    // The call above has made a begin element; this turns it into a point.
    Complete(e_marked_content_point);
}

void ElementBuilderImpl::EndMarkedContent() {
    // Cleared first, so the end element carries no tag or properties.
    ClearMarkedContent();
    Complete(e_marked_content_end);
}

void ElementBuilderImpl::ClearMarkedContent() {
    mp_tag.reset();
    // The plain pointer below may lead into this object, so both go together.
    mp_owned_properties.reset();
    mp_properties = nullptr;
}

}  // namespace vnx::PDF
