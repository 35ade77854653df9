#include "PDF/GState.h"

#include <algorithm>

namespace vnx::PDF {
namespace {

/// In the order of their enumeration.
constexpr const char* e_blend_mode_names[] = {
    "Compatible", "Normal",    "Multiply", "Screen",    "Difference", "Darken", "Lighten",    "ColorDodge", "ColorBurn",
    "Exclusion",  "HardLight", "Overlay",  "SoftLight", "Luminosity", "Hue",    "Saturation", "Color"};

GState::GStateAttribute ColorAttribute(GState::Side side) {
    return side == GState::e_fill ? GState::e_fill_color : GState::e_stroke_color;
}

}  // namespace

RenderingIntent GState::GetRenderingIntentType(std::string_view name) { return FindRenderingIntent(name); }

const char* GState::GetRenderingIntentName(RenderingIntent intent) {
    return static_cast<size_t>(intent) < std::size(rendering_intent_names) ? rendering_intent_names[intent] : nullptr;
}

int GState::GetBlendModeType(std::string_view name) {
    const auto mode = static_cast<int>(std::ranges::find(e_blend_mode_names, name) - e_blend_mode_names);
    return mode <= e_bl_color ? mode : -1;
}

const char* GState::GetBlendModeName(BlendMode mode) {
    return mode >= 0 && mode <= e_bl_color ? e_blend_mode_names[mode] : nullptr;
}

const Common::Matrix2D& GState::GetTransform() const {
    if (!IsChanged(e_transform))
        m_transform = Common::Matrix2D();
    return m_transform;
}

void GState::SetTransform(const Common::Matrix2D& matrix) {
    m_ctm = m_ctm * m_transform.Inverse() * matrix;
    Set(e_transform, m_transform, matrix);
}

void GState::ResetTransform() { Set(e_transform, m_transform, Common::Matrix2D()); }

void GState::Concat(const Common::Matrix2D& matrix) {
    const Common::Matrix2D transform = m_transform * matrix;  // the argument may be one of our own
    m_ctm = m_ctm * matrix;
    Set(e_transform, m_transform, transform);
}

void GState::SetColorSpace(Side side, ColorSpace color_space) {
    ColorPt initial;
    color_space.InitColor(initial);
    ReplaceColorSpace(side, color_space);
    SetColor(side, initial);
}

void GState::SetColor(Side side, const ColorPt& color) {
    MarkChanged(ColorAttribute(side));
    m_paints[side].color = color;
}

void GState::SetColor(Side side, const PatternColor& pattern) {
    MarkChanged(ColorAttribute(side));
    m_paints[side].pattern = pattern;
}

void GState::SetStrokeColor(const PatternColor& pattern, const ColorPt& color) {
    SetColor(e_stroke, pattern);
    SetColor(e_stroke, color);
}

void GState::SetFillColor(const PatternColor& pattern, const ColorPt& color) {
    SetColor(e_fill, pattern);
    SetColor(e_fill, color);
}

void GState::SetDashPattern(std::vector<double> dashes, double phase) {
    mp_dashes = dashes.empty() ? nullptr : std::make_shared<const std::vector<double>>(std::move(dashes));
    Set(e_dash_pattern, m_phase, phase);
}

void GState::SetFont(const Font& font, double size) {
    m_font = font;
    Set(e_font, m_font_size, size);
}

void GState::SetSoftMask(const SoftMask* mask) {
    Set(e_soft_mask, m_soft_mask, mask && mask->IsValid() ? *mask : SoftMask());
    m_soft_mask_transform = Common::Matrix2D::ZeroMatrix();
}

}  // namespace vnx::PDF
