#include "PDF/Writer/GStateEmitter.h"

#include <algorithm>

#include "SDF/Dict.h"

namespace vnx::PDF {

using Common::Matrix2D;
using SDF::Obj;

namespace {

/// By GState::Side.
constexpr struct {
    const char *device[3], *space, *color;
    GState::GStateAttribute space_attribute, color_attribute;
} paint_operators[] = {
    {{"G", "RG", "K"}, "CS", "SCN", GState::e_stroke_cs, GState::e_stroke_color},
    {{"g", "rg", "k"}, "cs", "scn", GState::e_fill_cs,   GState::e_fill_color  },
};

/// Components that the colour lacks count as 0.
void WriteComponents(ContentOutput& out, const ColorPt& color, int count) {
    for (int i = 0; i < count; ++i)
        out.Number(i < color.GetColorantNum() ? color.Get(i) : 0);
}

bool IsSameColor(const ColorPt& a, const ColorPt& b, int count) {
    const auto first = [count](const ColorPt& color) {
        return color.Values().first(std::min(count, color.GetColorantNum()));
    };
    return std::ranges::equal(first(a), first(b));
}

Obj* GetMaskObj(const GState& state) { return state.GetSoftMask() ? state.GetSoftMask()->GetSDFObj() : nullptr; }

/// A mask that is installed again under another matrix lies elsewhere.
bool IsSameMask(const GState& a, const GState& b) {
    return GetMaskObj(a) == GetMaskObj(b) && (!GetMaskObj(a) || a.GetSoftMaskTransform() == b.GetSoftMaskTransform());
}

void PutObjOrName(Obj& dict, const char* key, const Obj* value, const char* otherwise) {
    if (value)
        dict.Put(key, SDF::Identity(value));
    else
        dict.PutName(key, otherwise);
}

/// A page with a font that it only names would keep that whole. A form may go on with the font around it.
bool HeedsFont(Element::Type type) {
    return type != Element::e_path && type != Element::e_image && type != Element::e_inline_image &&
           type != Element::e_shading;
}

}  // namespace

GStateEmitter::GStateEmitter(ContentOutput& out, ResourceNamer& resources) : m_out(out), m_resources(resources) {
    m_states.Push(GStateImpl());
}

void GStateEmitter::BeginGroup() {
    m_out.Op("q");
    m_states.Push(m_states.Top());
}

void GStateEmitter::EndGroup() {
    m_out.Op("Q");
    if (GetOpenGroupCount() > 0)
        m_states.Pop();
}

void GStateEmitter::Write(const Element& element) {
    const GState& state = *element.GetGState();
    if (const Matrix2D transform = WriteParameters(state); transform != Matrix2D())
        m_out.Matrix(transform).Op("cm");
    if (IsDue(state, GState::e_rendering_intent, &GState::GetRenderingIntent)) {
        const char* intent = GState::GetRenderingIntentName(state.GetRenderingIntent());
        m_out.Name(intent ? intent : "RelativeColorimetric").Op("ri");
    }
    WritePaint(state, GState::e_stroke);
    WritePaint(state, GState::e_fill);
    WriteLineStyle(state);
    const bool heeds_font = m_follows_changes || HeedsFont(element.GetType());
    WriteTextStyle(state, heeds_font);
    // After the font: readers such as pypdf judge by its size how far the last text is away.
    if (element.HasTextMatrix() &&
        (element.GetType() == Element::e_text || element.GetType() == Element::e_text_new_line))
        m_out.Matrix(element.GetTextMatrix()).Op("Tm");

    if (std::exchange(m_has_changed, false)) {
        const Font font = m_states.Top().GetFont();
        const double size = m_states.Top().GetFontSize();
        m_states.Top() = GStateImpl(state);
        if (!heeds_font)
            m_states.Top().SetFont(font, size);
    }
}

/// `differs` tells whether the value is another than the one in force.
bool GStateEmitter::IsDue(const GState& state, GState::GStateAttribute attribute, bool differs) {
    bool is_due = differs;
    if (m_follows_changes) {
        const bool is_set = state.IsChanged(attribute), was_written = m_states.Top().IsChanged(attribute);
        is_due = (is_set && !was_written) || (differs && (is_set || was_written));
    }
    m_has_changed |= is_due;
    return is_due;
}

template <class Value>
bool GStateEmitter::IsDue(const GState& state, GState::GStateAttribute attribute, Value (GState::*get)() const) {
    return IsDue(state, attribute, (state.*get)() != (m_states.Top().*get)());
}

template <class Value>
void GStateEmitter::WriteNumber(const GState& state, GState::GStateAttribute attribute, Value (GState::*get)() const,
                                const char* op) {
    if (IsDue(state, attribute, get))
        m_out.Number((state.*get)()).Op(op);
}

/// Writes all that has no operator of its own with one "gs". Returns what is left to write of the transform.
Matrix2D GStateEmitter::WriteParameters(const GState& state) {
    SDF::Dict parameters;
    const auto put_number = [&](const char* key, GState::GStateAttribute attribute, auto get) {
        if (IsDue(state, attribute, get))
            parameters.PutNumber(key, (state.*get)());
    };
    const auto put_bool = [&](const char* key, GState::GStateAttribute attribute, auto get) {
        if (IsDue(state, attribute, get))
            parameters.PutBool(key, (state.*get)());
    };
    const auto put_function = [&](const char* key, GState::GStateAttribute attribute, auto get) {
        if (IsDue(state, attribute, get))
            PutObjOrName(parameters, key, (state.*get)(), "Default");
    };

    if (IsDue(state, GState::e_blend_mode, &GState::GetBlendMode)) {
        const char* mode = GState::GetBlendModeName(state.GetBlendMode());
        parameters.PutName("BM", mode ? mode : "Normal");
    }
    put_number("ca", GState::e_opacity_fill, &GState::GetFillOpacity);
    put_number("CA", GState::e_opacity_stroke, &GState::GetStrokeOpacity);
    put_number("OPM", GState::e_overprint_mode, &GState::GetOverprintMode);
    put_number("SM", GState::e_smoothnes, &GState::GetSmoothnessTolerance);
    put_bool("AIS", GState::e_alpha_is_shape, &GState::GetAISFlag);
    put_bool("SA", GState::e_auto_stoke_adjust, &GState::GetAutoStrokeAdjust);
    put_bool("TK", GState::e_text_knockout, &GState::IsTextKnockout);
    put_function("TR2", GState::e_transfer_funct, &GState::GetTransferFunct);
    put_function("BG2", GState::e_BG_funct, &GState::GetBlackGenFunct);
    put_function("UCR2", GState::e_UCR_funct, &GState::GetUCRFunct);
    put_function("HT", GState::e_halftone, &GState::GetHalftone);
    put_bool("op", GState::e_fill_overprint, &GState::GetFillOverprint);
    put_bool("OP", GState::e_stroke_overprint, &GState::GetStrokeOverprint);
    if (parameters.FindObj("OP"))  // which alone would set both
        parameters.PutBool("op", state.GetFillOverprint());

    Matrix2D transform = state.GetTransform();
    if (IsDue(state, GState::e_soft_mask, !IsSameMask(state, m_states.Top()))) {
        PutObjOrName(parameters, "SMask", GetMaskObj(state), "None");
        transform = MoveToMaskSpace(state);
    }
    if (parameters.Size() > 0)
        m_out.Name(m_resources.AddExtGState(parameters)).Op("gs");
    return transform;
}

/// A mask lies in the space of the moment when it is installed. Returns the transform from there to the element.
Matrix2D GStateEmitter::MoveToMaskSpace(const GState& state) {
    const Matrix2D& transform = state.GetTransform();
    const Matrix2D to_mask = transform * state.GetCTM().Inverse() * state.GetSoftMaskTransform();
    if (!state.GetSoftMask() || to_mask.Determinant() == 0 || to_mask.IsIdentity())
        return transform;
    m_out.Matrix(to_mask).Op("cm");
    return to_mask.Inverse() * transform;
}

void GStateEmitter::WritePaint(const GState& state, GState::Side side) {
    const GState::Paint &paint = state.GetPaint(side), &written = m_states.Top().GetPaint(side);
    const auto& operators = paint_operators[side];
    const ColorSpace::Type type = paint.color_space.GetType();
    const int count = paint.color_space.GetComponentNum();

    const bool has_new_space = IsDue(state, operators.space_attribute, paint.color_space != written.color_space);
    if (!has_new_space) {
        const bool is_same = type == ColorSpace::e_pattern
                                 ? paint.pattern.GetSDFObj() == written.pattern.GetSDFObj() &&
                                       paint.pattern.GetType() != PatternColor::e_uncolored_tiling_pattern
                                 : IsSameColor(paint.color, written.color, count);
        if (!IsDue(state, operators.color_attribute, !is_same))
            return;
    } else if (type <= ColorSpace::e_device_cmyk) {
        WriteComponents(m_out, paint.color, count);
        return m_out.Op(operators.device[type]);
    } else {
        const Obj* space = paint.color_space.GetSDFObj();
        const bool is_plain_pattern = type == ColorSpace::e_pattern && space->IsName();
        m_out.Name(is_plain_pattern ? "Pattern" : m_resources.Add(ResourceNamer::e_color_space, space));
        m_out.Op(operators.space);
    }

    if (type == ColorSpace::e_pattern)
        return WritePattern(paint, operators.color);
    WriteComponents(m_out, paint.color, count);
    m_out.Op(operators.color);
}

void GStateEmitter::WritePattern(const GState::Paint& paint, const char* op) {
    if (!paint.pattern.IsValid())
        return;
    if (paint.pattern.GetType() == PatternColor::e_uncolored_tiling_pattern)
        if (const ColorSpace base = paint.color_space.GetBaseColorSpace(); !base.IsNull())
            WriteComponents(m_out, paint.color, base.GetComponentNum());
    m_out.Name(m_resources.Add(ResourceNamer::e_pattern, paint.pattern.GetSDFObj())).Op(op);
}

void GStateEmitter::WriteLineStyle(const GState& state) {
    WriteNumber(state, GState::e_flatness, &GState::GetFlatness, "i");
    WriteNumber(state, GState::e_line_cap, &GState::GetLineCap, "J");
    WriteNumber(state, GState::e_line_join, &GState::GetLineJoin, "j");
    WriteNumber(state, GState::e_line_width, &GState::GetLineWidth, "w");
    WriteNumber(state, GState::e_miter_limit, &GState::GetMiterLimit, "M");
    const GState& written = m_states.Top();
    const bool is_same_dash =
        state.GetPhase() == written.GetPhase() && std::ranges::equal(state.GetDashes(), written.GetDashes());
    if (IsDue(state, GState::e_dash_pattern, !is_same_dash))
        m_out.Text("[").Numbers(state.GetDashes()).Text("] ").Number(state.GetPhase()).Op("d");
}

void GStateEmitter::WriteTextStyle(const GState& state, bool with_font) {
    WriteNumber(state, GState::e_char_spacing, &GState::GetCharSpacing, "Tc");
    WriteNumber(state, GState::e_word_spacing, &GState::GetWordSpacing, "Tw");
    WriteNumber(state, GState::e_horizontal_scale, &GState::GetHorizontalScale, "Tz");
    WriteNumber(state, GState::e_leading, &GState::GetLeading, "TL");
    if (with_font)
        WriteFont(state);
    WriteNumber(state, GState::e_text_render_mode, &GState::GetTextRenderMode, "Tr");
    WriteNumber(state, GState::e_text_rise, &GState::GetTextRise, "Ts");
}

void GStateEmitter::WriteFont(const GState& state) {
    const GState& written = m_states.Top();
    // A new font gets another object when its document is saved in between.
    const SDF::Obj* const font = state.GetFont().GetSDFObj();
    const bool is_same_font = state.GetFont() == written.GetFont() && state.GetFontSize() == written.GetFontSize() &&
                              (!font || m_fonts.contains(font));
    if (font && IsDue(state, GState::e_font, !is_same_font)) {
        m_fonts.insert(font);
        m_out.Name(m_resources.Add(ResourceNamer::e_font, font)).Number(state.GetFontSize()).Op("Tf");
    }
}

}  // namespace vnx::PDF
