#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "Common/ColorPt.h"
#include "Common/Export.h"
#include "Common/Matrix2D.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/Font/Font.h"
#include "PDF/RenderingIntent.h"
#include "PDF/Shading/PatternColor.h"
#include "PDF/SoftMask.h"

namespace vnx::PDF {

/// The drawing parameters that an element carries. Lengths are in units of its content, and opacities go from 0 to 1.
/// Setters store what they are given: ranges are not checked.
class VNX_API GState {
public:
    // Callers store the values of all these enumerations: never renumber them, and mend no name.
    // clang-format off
    enum GStateAttribute : int {
        e_transform, e_rendering_intent, e_stroke_cs, e_stroke_color, e_fill_cs, e_fill_color, e_line_width,
        e_line_cap, e_line_join, e_flatness, e_miter_limit, e_dash_pattern, e_char_spacing, e_word_spacing,
        e_horizontal_scale, e_leading, e_font, e_font_size, e_text_render_mode, e_text_rise, e_text_knockout,
        e_text_pos_offset, e_blend_mode, e_opacity_fill, e_opacity_stroke, e_alpha_is_shape, e_soft_mask,
        e_smoothnes, e_auto_stoke_adjust, e_stroke_overprint, e_fill_overprint, e_overprint_mode, e_transfer_funct,
        e_BG_funct, e_UCR_funct, e_halftone, e_null
    };
    enum LineCap : int { e_butt_cap, e_round_cap, e_square_cap };
    enum LineJoin : int { e_miter_join, e_round_join, e_bevel_join };
    enum TextRenderingMode : int {
        e_fill_text, e_stroke_text, e_fill_stroke_text, e_invisible_text,
        e_fill_clip_text, e_stroke_clip_text, e_fill_stroke_clip_text, e_clip_text
    };
    enum BlendMode : int {
        e_bl_compatible, e_bl_normal, e_bl_multiply, e_bl_screen, e_bl_difference, e_bl_darken, e_bl_lighten,
        e_bl_color_dodge, e_bl_color_burn, e_bl_exclusion, e_bl_hard_light, e_bl_overlay, e_bl_soft_light,
        e_bl_luminosity, e_bl_hue, e_bl_saturation, e_bl_color
    };
    // clang-format on
    using RenderingIntent = PDF::RenderingIntent;
    using enum PDF::RenderingIntent;

    /// For code that treats filling and stroking alike.
    enum Side { e_stroke, e_fill };

    /// What one side paints with. The pattern counts only while the colour space is a Pattern space.
    struct Paint {
        ColorSpace color_space = ColorSpace::CreateDeviceGray();
        ColorPt color;
        PatternColor pattern;
        std::shared_ptr<SDF::Obj> color_space_source;  ///< keeps a definition alive that no document owns
    };

    static RenderingIntent GetRenderingIntentType(std::string_view name);
    /// Null for a value that is no rendering intent.
    static const char* GetRenderingIntentName(RenderingIntent intent);
    /// A `BlendMode`, or -1 for an unknown name.
    static int GetBlendModeType(std::string_view name);
    /// Null for a value that is no blend mode.
    static const char* GetBlendModeName(BlendMode mode);

    virtual ~GState() = default;

    /// All transformations in force.
    const Common::Matrix2D& GetCTM() const { return m_ctm; }
    /// What was concatenated since the previous element; the identity once the change list was cleared.
    const Common::Matrix2D& GetTransform() const;
    /// Replaces that part of the CTM.
    void SetTransform(const Common::Matrix2D& matrix);
    void SetTransform(double a, double b, double c, double d, double h, double v) {
        SetTransform(Common::Matrix2D(a, b, c, d, h, v));
    }
    /// Forgets it, and leaves the CTM as it is.
    virtual void ResetTransform();
    /// Counts as no change.
    virtual void SetCTM(const Common::Matrix2D& matrix) { m_ctm = matrix; }
    void Concat(const Common::Matrix2D& matrix);
    void Concat(double a, double b, double c, double d, double h, double v) {
        Concat(Common::Matrix2D(a, b, c, d, h, v));
    }

    const Paint& GetPaint(Side side) const { return m_paints[side]; }
    /// Also sets the colour to the space's initial one.
    virtual void SetColorSpace(Side side, ColorSpace color_space);
    void SetColor(Side side, const ColorPt& color);
    void SetColor(Side side, const PatternColor& pattern);

    const ColorSpace& GetStrokeColorSpace() const { return m_paints[e_stroke].color_space; }
    const ColorPt& GetStrokeColor() const { return m_paints[e_stroke].color; }
    const PatternColor& GetStrokePattern() const { return m_paints[e_stroke].pattern; }
    void SetStrokeColorSpace(const ColorSpace& color_space) { SetColorSpace(e_stroke, color_space); }
    void SetStrokeColor(const ColorPt& color) { SetColor(e_stroke, color); }
    void SetStrokeColor(const PatternColor& pattern) { SetColor(e_stroke, pattern); }
    void SetStrokeColor(const PatternColor& pattern, const ColorPt& color);

    const ColorSpace& GetFillColorSpace() const { return m_paints[e_fill].color_space; }
    const ColorPt& GetFillColor() const { return m_paints[e_fill].color; }
    const PatternColor& GetFillPattern() const { return m_paints[e_fill].pattern; }
    void SetFillColorSpace(const ColorSpace& color_space) { SetColorSpace(e_fill, color_space); }
    void SetFillColor(const ColorPt& color) { SetColor(e_fill, color); }  ///< In its colour space: at first gray.
    void SetFillColor(const PatternColor& pattern) { SetColor(e_fill, pattern); }
    void SetFillColor(const PatternColor& pattern, const ColorPt& color);

    double GetFlatness() const { return m_flatness; }
    LineCap GetLineCap() const { return m_line_cap; }
    LineJoin GetLineJoin() const { return m_line_join; }
    double GetLineWidth() const { return m_line_width; }
    double GetMiterLimit() const { return m_miter_limit; }
    std::span<const double> GetDashes() const { return mp_dashes ? *mp_dashes : std::span<const double>(); }
    double GetPhase() const { return m_phase; }
    void SetFlatness(double flatness) { Set(e_flatness, m_flatness, flatness); }
    void SetLineCap(LineCap cap) { Set(e_line_cap, m_line_cap, cap); }
    void SetLineJoin(LineJoin join) { Set(e_line_join, m_line_join, join); }
    void SetLineWidth(double width) { Set(e_line_width, m_line_width, width); }
    void SetMiterLimit(double limit) { Set(e_miter_limit, m_miter_limit, limit); }
    void SetDashPattern(std::vector<double> dashes, double phase);

    double GetCharSpacing() const { return m_char_spacing; }
    double GetWordSpacing() const { return m_word_spacing; }
    /// In percent.
    double GetHorizontalScale() const { return m_horizontal_scale; }
    double GetLeading() const { return m_leading; }
    /// Empty until a font was set.
    const Font& GetFont() const { return m_font; }
    double GetFontSize() const { return m_font_size; }
    TextRenderingMode GetTextRenderMode() const { return m_text_render_mode; }
    double GetTextRise() const { return m_text_rise; }
    bool IsTextKnockout() const { return m_text_knockout; }
    void SetCharSpacing(double spacing) { Set(e_char_spacing, m_char_spacing, spacing); }
    void SetWordSpacing(double spacing) { Set(e_word_spacing, m_word_spacing, spacing); }
    void SetHorizontalScale(double percent) { Set(e_horizontal_scale, m_horizontal_scale, percent); }
    void SetLeading(double leading) { Set(e_leading, m_leading, leading); }
    /// The size counts as part of `e_font`.
    void SetFont(const Font& font, double size);
    void SetTextRenderMode(TextRenderingMode mode) { Set(e_text_render_mode, m_text_render_mode, mode); }
    void SetTextRise(double rise) { Set(e_text_rise, m_text_rise, rise); }
    void SetTextKnockout(bool knockout) { Set(e_text_knockout, m_text_knockout, knockout); }

    BlendMode GetBlendMode() const { return m_blend_mode; }
    double GetFillOpacity() const { return m_fill_opacity; }
    double GetStrokeOpacity() const { return m_stroke_opacity; }
    /// Alpha is shape.
    bool GetAISFlag() const { return m_alpha_is_shape; }
    /// Null when there is no valid one.
    const SoftMask* GetSoftMask() const { return m_soft_mask.IsValid() ? &m_soft_mask : nullptr; }
    /// The CTM of the moment when content installed the mask; all zeros after `SetSoftMask`.
    const Common::Matrix2D& GetSoftMaskTransform() const { return m_soft_mask_transform; }
    void SetBlendMode(BlendMode mode) { Set(e_blend_mode, m_blend_mode, mode); }
    void SetFillOpacity(double opacity) { Set(e_opacity_fill, m_fill_opacity, opacity); }
    void SetStrokeOpacity(double opacity) { Set(e_opacity_stroke, m_stroke_opacity, opacity); }
    void SetAISFlag(bool alpha_is_shape) { Set(e_alpha_is_shape, m_alpha_is_shape, alpha_is_shape); }
    /// Null, or a mask that is not valid, removes the mask.
    virtual void SetSoftMask(const SoftMask* mask);

    RenderingIntent GetRenderingIntent() const { return m_rendering_intent; }
    bool GetStrokeOverprint() const { return m_stroke_overprint; }
    bool GetFillOverprint() const { return m_fill_overprint; }
    int GetOverprintMode() const { return m_overprint_mode; }
    bool GetAutoStrokeAdjust() const { return m_auto_stroke_adjust; }
    double GetSmoothnessTolerance() const { return m_smoothness; }
    SDF::Obj* GetTransferFunct() const { return mp_transfer_funct; }
    SDF::Obj* GetBlackGenFunct() const { return mp_black_gen_funct; }
    SDF::Obj* GetUCRFunct() const { return mp_ucr_funct; }
    SDF::Obj* GetHalftone() const { return mp_halftone; }
    void SetRenderingIntent(RenderingIntent intent) { Set(e_rendering_intent, m_rendering_intent, intent); }
    void SetStrokeOverprint(bool overprint) { Set(e_stroke_overprint, m_stroke_overprint, overprint); }
    void SetFillOverprint(bool overprint) { Set(e_fill_overprint, m_fill_overprint, overprint); }
    void SetOverprintMode(int mode) { Set(e_overprint_mode, m_overprint_mode, mode); }
    void SetAutoStrokeAdjust(bool adjust) { Set(e_auto_stoke_adjust, m_auto_stroke_adjust, adjust); }
    void SetSmoothnessTolerance(double tolerance) { Set(e_smoothnes, m_smoothness, tolerance); }
    void SetTransferFunct(SDF::Obj* function) { Set(e_transfer_funct, mp_transfer_funct, function); }
    void SetBlackGenFunct(SDF::Obj* function) { Set(e_BG_funct, mp_black_gen_funct, function); }
    void SetUCRFunct(SDF::Obj* function) { Set(e_UCR_funct, mp_ucr_funct, function); }
    void SetHalftone(SDF::Obj* halftone) { Set(e_halftone, mp_halftone, halftone); }

    /// Whether it was set, be it to the same value, since the change list was cleared. Restoring a state restores that.
    bool IsChanged(GStateAttribute attribute) const {
        return attribute >= 0 && attribute < e_null && m_next_change[attribute] != e_not_listed;
    }

protected:
    static constexpr uint8_t e_not_listed = e_null + 1;

    GState() { m_next_change.fill(e_not_listed); }
    GState(const GState&) = default;
    GState& operator=(const GState&) = default;

    void MarkChanged(GStateAttribute attribute) {
        if (m_next_change[attribute] == e_not_listed) {
            m_next_change[attribute] = m_last_change;
            m_last_change = static_cast<uint8_t>(attribute);
        }
    }

    template <class T>
    void Set(GStateAttribute attribute, T& member, T value) {
        MarkChanged(attribute);
        member = value;
    }

    void ReplaceColorSpace(Side side, const ColorSpace& color_space) {
        MarkChanged(side == e_fill ? e_fill_cs : e_stroke_cs);
        m_paints[side].color_space = color_space;
    }

    Paint m_paints[2];
    Font m_font;
    std::shared_ptr<const std::vector<double>> mp_dashes;  // shared between copies, and never changed

    Common::Matrix2D m_ctm;
    mutable Common::Matrix2D m_transform;
    Common::Matrix2D m_soft_mask_transform{0, 0, 0, 0, 0, 0};
    SoftMask m_soft_mask;
    SDF::Obj* mp_transfer_funct = nullptr;
    SDF::Obj* mp_black_gen_funct = nullptr;
    SDF::Obj* mp_ucr_funct = nullptr;
    SDF::Obj* mp_halftone = nullptr;

    double m_flatness = 1;
    double m_line_width = 1;
    double m_miter_limit = 10;
    double m_phase = 0;
    double m_char_spacing = 0;
    double m_word_spacing = 0;
    double m_horizontal_scale = 100;
    double m_leading = 0;
    double m_font_size = 0;
    double m_text_rise = 0;
    double m_fill_opacity = 1;
    double m_stroke_opacity = 1;
    double m_smoothness = 0.1;
    LineCap m_line_cap = e_butt_cap;
    LineJoin m_line_join = e_miter_join;
    TextRenderingMode m_text_render_mode = e_fill_text;
    BlendMode m_blend_mode = e_bl_normal;
    RenderingIntent m_rendering_intent = e_relative_colorimetric;
    int m_overprint_mode = 0;
    bool m_text_knockout = true;
    bool m_alpha_is_shape = false;
    bool m_stroke_overprint = false;
    bool m_fill_overprint = false;
    bool m_auto_stroke_adjust = false;

    // The attributes set since the last clearing, as a list linked through the table. It ends at e_null.
    std::array<uint8_t, e_null> m_next_change;
    uint8_t m_last_change = e_null;
};

/// Walks the changed attributes of a state, in the reverse order of their first change.
class GSChangesIterator {
public:
    /// The end of every list.
    GSChangesIterator() = default;
    GSChangesIterator(const uint8_t* next, uint8_t current) : mp_next(next), m_current(current) {}

    GState::GStateAttribute operator*() const { return static_cast<GState::GStateAttribute>(m_current); }
    GSChangesIterator& operator++() {
        m_current = m_current < GState::e_null ? mp_next[m_current] : m_current;
        return *this;
    }
    bool operator==(const GSChangesIterator& other) const { return m_current == other.m_current; }

private:
    const uint8_t* mp_next = nullptr;
    uint8_t m_current = GState::e_null;
};

}  // namespace vnx::PDF
