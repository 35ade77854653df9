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
} paint_operators[] = {
    {{"G", "RG", "K"}, "CS", "SCN"},
    {{"g", "rg", "k"}, "cs", "scn"},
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

}  // namespace

GStateEmitter::GStateEmitter(ContentOutput& out, ResourceNamer& resources, const GState* entry_state)
    : m_out(out), m_resources(resources) {
    m_states.Push(entry_state ? GStateImpl(*entry_state) : GStateImpl());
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
    if (Differs(state, &GState::GetRenderingIntent)) {
        const char* intent = GState::GetRenderingIntentName(state.GetRenderingIntent());
        m_out.Name(intent ? intent : "RelativeColorimetric").Op("ri");
    }
    WritePaint(state, GState::e_stroke);
    WritePaint(state, GState::e_fill);
    WriteLineStyle(state);
    if (element.HasTextMatrix() &&
        (element.GetType() == Element::e_text || element.GetType() == Element::e_text_new_line))
        m_out.Matrix(element.GetTextMatrix()).Op("Tm");
    WriteTextStyle(state);

    if (std::exchange(m_has_changed, false))
        m_states.Top() = GStateImpl(state);
}

template <class Value>
bool GStateEmitter::Differs(const GState& state, Value (GState::*get)() const) {
    const bool differs = (state.*get)() != (m_states.Top().*get)();
    m_has_changed |= differs;
    return differs;
}

template <class Value>
void GStateEmitter::WriteNumber(const GState& state, Value (GState::*get)() const, const char* op) {
    if (Differs(state, get))
        m_out.Number((state.*get)()).Op(op);
}

/// Writes all that has no operator of its own with one "gs". Returns what is left to write of the transform.
Matrix2D GStateEmitter::WriteParameters(const GState& state) {
    SDF::Dict parameters;
    const auto put_number = [&](const char* key, auto get) {
        if (Differs(state, get))
            parameters.PutNumber(key, (state.*get)());
    };
    const auto put_bool = [&](const char* key, auto get) {
        if (Differs(state, get))
            parameters.PutBool(key, (state.*get)());
    };
    const auto put_function = [&](const char* key, auto get) {
        if (Differs(state, get))
            PutObjOrName(parameters, key, (state.*get)(), "Default");
    };

    if (Differs(state, &GState::GetBlendMode)) {
        const char* mode = GState::GetBlendModeName(state.GetBlendMode());
        parameters.PutName("BM", mode ? mode : "Normal");
    }
    put_number("ca", &GState::GetFillOpacity);
    put_number("CA", &GState::GetStrokeOpacity);
    put_number("OPM", &GState::GetOverprintMode);
    put_number("SM", &GState::GetSmoothnessTolerance);
    put_bool("AIS", &GState::GetAISFlag);
    put_bool("SA", &GState::GetAutoStrokeAdjust);
    put_bool("TK", &GState::IsTextKnockout);
    put_function("TR2", &GState::GetTransferFunct);
    put_function("BG2", &GState::GetBlackGenFunct);
    put_function("UCR2", &GState::GetUCRFunct);
    put_function("HT", &GState::GetHalftone);
    if (Differs(state, &GState::GetStrokeOverprint) || Differs(state, &GState::GetFillOverprint)) {
        parameters.PutBool("OP", state.GetStrokeOverprint());  // alone, it would set both
        parameters.PutBool("op", state.GetFillOverprint());
    }

    Matrix2D transform = state.GetTransform();
    if (!IsSameMask(state, m_states.Top())) {
        m_has_changed = true;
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

    if (paint.color_space == written.color_space) {
        const bool is_same = type == ColorSpace::e_pattern
                                 ? paint.pattern.GetSDFObj() == written.pattern.GetSDFObj() &&
                                       paint.pattern.GetType() != PatternColor::e_uncolored_tiling_pattern
                                 : IsSameColor(paint.color, written.color, count);
        if (is_same)
            return;
    } else if (type <= ColorSpace::e_device_cmyk) {
        m_has_changed = true;
        WriteComponents(m_out, paint.color, count);
        return m_out.Op(operators.device[type]);
    } else {
        const Obj* space = paint.color_space.GetSDFObj();
        const bool is_plain_pattern = type == ColorSpace::e_pattern && space->IsName();
        m_out.Name(is_plain_pattern ? "Pattern" : m_resources.Add(ResourceNamer::e_color_space, space));
        m_out.Op(operators.space);
    }

    m_has_changed = true;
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
    WriteNumber(state, &GState::GetFlatness, "i");
    WriteNumber(state, &GState::GetLineCap, "J");
    WriteNumber(state, &GState::GetLineJoin, "j");
    WriteNumber(state, &GState::GetLineWidth, "w");
    WriteNumber(state, &GState::GetMiterLimit, "M");
    if (Differs(state, &GState::GetPhase) || !std::ranges::equal(state.GetDashes(), m_states.Top().GetDashes())) {
        m_has_changed = true;
        m_out.Text("[").Numbers(state.GetDashes()).Text("] ").Number(state.GetPhase()).Op("d");
    }
}

void GStateEmitter::WriteTextStyle(const GState& state) {
    WriteNumber(state, &GState::GetCharSpacing, "Tc");
    WriteNumber(state, &GState::GetWordSpacing, "Tw");
    WriteNumber(state, &GState::GetHorizontalScale, "Tz");
    WriteNumber(state, &GState::GetLeading, "TL");
    if (state.GetFont() && (Differs(state, &GState::GetFont) || Differs(state, &GState::GetFontSize)))
        m_out.Name(m_resources.Add(ResourceNamer::e_font, state.GetFont().GetSDFObj()))
            .Number(state.GetFontSize())
            .Op("Tf");
    WriteNumber(state, &GState::GetTextRenderMode, "Tr");
    WriteNumber(state, &GState::GetTextRise, "Ts");
}

}  // namespace vnx::PDF
