#include "PDF/Render/PDFAGG/Painters/PathPainter.h"

#include <algorithm>
#include <cmath>

#include "Common/PlaneGeometry.h"
#include "Common/ScopeExit.h"
#include "PDF/Element.h"
#include "PDF/Render/PDFAGG/Compositor/OverlapAnalysis.h"
#include "PDF/Render/PDFAGG/Painters/PatternPainter.h"
#include "PDF/Render/PDFAGG/Paths/PathHinter.h"
#include "PDF/Render/PDFAGG/Paths/PathOutliner.h"
#include "PDF/Render/PDFAGG/Surface.h"

namespace vnx::PDF {
namespace {

// In device pixels.
constexpr double e_hairline = 0.35;
constexpr double e_grid_fit_hairline = 1.4;
constexpr double e_widest_hinted_stroke = 10;

/// For pictures in black and white: a pixel that is half covered counts whole.
constexpr CoverageTable e_whole_pixels = [] {
    CoverageTable table{};
    std::fill(table.begin() + 128, table.end(), 255);
    return table;
}();

ScanConverter::FillRule RuleOf(bool is_winding) {
    return is_winding ? ScanConverter::e_non_zero : ScanConverter::e_even_odd;
}

/// True for a uniform scale with any rotation or reflection.
bool IsIsotropic(const Common::Matrix2D& m) {
    const auto are_alike = [](double p, double q) {
        return p == 0 ? q == 0 : std::abs(q / p) >= 0.99 && std::abs(q / p) <= 1.01;
    };
    return are_alike(m.m_a, m.m_d) && are_alike(m.m_c, m.m_b);
}

/// About how much a matrix magnifies in the direction in which it does so least; 0 unless that is under half the most.
double GetSqueeze(const Common::Matrix2D& m) {
    const double square = m.m_a * m.m_a + m.m_b * m.m_b + m.m_c * m.m_c + m.m_d * m.m_d;
    const double area = std::abs(m.Determinant());
    return area < 0.4 * square ? area / std::sqrt(square) : 0;
}

/// The pen of a graphics state, with its dashes multiplied by `scale`.
StrokeStyle MakeStyle(const GState& state, double width, double scale) {
    StrokeStyle style{.width = width, .miter_limit = state.GetMiterLimit()};
    if (state.GetLineCap() == GState::e_round_cap || state.GetLineCap() == GState::e_square_cap)
        style.cap = static_cast<StrokeStyle::Cap>(state.GetLineCap());
    if (state.GetLineJoin() == GState::e_round_join || state.GetLineJoin() == GState::e_bevel_join)
        style.join = static_cast<StrokeStyle::Join>(state.GetLineJoin());

    const std::span<const double> lengths = state.GetDashes();
    const size_t count = lengths.size() % 2 == 0 ? lengths.size() : 2 * lengths.size();
    for (size_t i = 0; i < count; i += 2) {
        const double dash = lengths[i % lengths.size()] * scale, gap = lengths[(i + 1) % lengths.size()] * scale;
        const bool needs_length = dash == 0 && gap > 0 && style.cap != StrokeStyle::e_round_cap;
        style.dashes.AddPair(needs_length ? width / 100 : dash, gap);
    }
    style.dashes.SetPhase(state.GetPhase() * scale);
    return style;
}

bool IsInside(const PixelBox& pixels, const CommonRect& rect) {
    return !pixels.IsEmpty() && pixels.x1 >= rect.x1 && pixels.y1 >= rect.y1 && pixels.x2 <= rect.x2 &&
           pixels.y2 <= rect.y2;
}

/// How much of a shape's coverage the clip takes away: from 0 to 1.
double GetCutShare(ScanConverter& shape, const ClipStack& clip) {
    const CommonRect& open = clip.GetRecordedBox();
    if (IsInside(shape.Rewind(), open) && !clip.GetMask())
        return 0;
    const auto overlap = [](int pixel, double from, double to) {
        return std::clamp(std::min(pixel + 1.0, to) - std::max<double>(pixel, from), 0.0, 1.0);
    };
    double whole = 0, left = 0;
    for (CoverRow row; shape.NextRow(row);) {
        const double height = overlap(row.y, open.y1, open.y2);
        const auto add_rest = [&](const CoverSpan& span) {
            for (int i = 0; i < span.length; ++i)
                left += (span.covers ? span.covers[i] : span.cover) * height * overlap(span.x + i, open.x1, open.x2);
        };
        for (const CoverSpan& span : row.spans) {
            for (int i = 0; i < span.length; ++i)
                whole += span.covers ? span.covers[i] : span.cover;
            if (clip.GetMask())
                clip.GetMask()->Clip(row.y, span, add_rest);
            else
                add_rest(span);
        }
    }
    return whole > 0 ? 1 - left / whole : 0;
}

/// One path on its way to a surface.
class PathPainter {
public:
    PathPainter(Surface& surface, Element& element, const PathPaint& paint)
        : m_surface(surface),
          m_element(element),
          m_state(*element.GetGState()),
          m_paint(paint),
          m_options(surface.GetContext().options),
          m_outliner(surface.GetContext().GetOutliner()),
          m_hinter(surface.GetHinter()),
          m_mtx(surface.GetDeviceMatrix() * element.GetCTM()),
          m_is_hintable(m_options.path_hinting && !paint.is_glyph && !(paint.stroke && (paint.fill || paint.clip))) {}

    void Draw() {
        if (!IsInvertible(m_mtx)) {
            if (m_paint.clip)
                m_surface.GetClip().IntersectRect({});
            return;
        }
        if (m_paint.fill)
            Fill();
        if (m_paint.stroke)
            Stroke();
        if (m_paint.clip)
            Clip();
    }

private:
    /// Where a stroke lets its backdrop through, that must not be the path's own fill.
    bool NeedsKnockoutGroup() const {
        const bool is_translucent = m_state.GetFillOpacity() != 0 && m_state.GetStrokeOpacity() != 1;
        return m_paint.stroke && (!IsNormal(m_state.GetBlendMode()) || is_translucent || m_state.GetSoftMask());
    }

    void Fill() {
        const auto add_outline = [this](ScanConverter& shape) { AddFillOutline(shape); };
        ScanConverter& shape = m_surface.BeginShape(RuleOf(m_paint.winding_fill));
        add_outline(shape);
        TestClippedElement(add_outline);
        if (!NeedsKnockoutGroup())
            return PaintShape(m_surface, m_element, GState::e_fill);

        const Surface::ClipScope scope(m_surface);
        ClipStack& clip = m_surface.GetClip();
        ScanConverter stroke;
        stroke.Reset(clip.GetRect());
        AddStrokeOutline(stroke);
        clip.IntersectCoverage(ClipMask::Difference(shape, stroke, clip.GetMask()), CommonRect(clip.GetRect()));
        PaintShape(m_surface, m_element, GState::e_fill);
    }

    void Stroke() {
        const auto add_outline = [this](ScanConverter& shape) { AddStrokeOutline(shape); };
        ScanConverter& shape = m_surface.BeginShape();
        const Common::ScopeExit restore([&shape, table = shape.GetCoverageTable()] { shape.SetCoverageTable(table); });
        if (m_options.is_bilevel)
            shape.SetCoverageTable(&e_whole_pixels);
        add_outline(shape);
        TestClippedElement(add_outline);
        PaintShape(m_surface, m_element, GState::e_stroke);
    }

    void Clip() {
        ClipStack& clip = m_surface.GetClip();
        if (clip.IsEmpty())
            return;
        const bool is_hinted = m_options.path_hinting && m_hinter.HintClip(m_paint.path, m_mtx, m_paint.winding_clip);
        if (is_hinted && m_hinter.GetKind() == PathHinter::e_rectangle) {
            clip.IntersectRect(m_hinter.GetBBox());
            return;
        }
        const PathView path = is_hinted ? m_hinter.GetHintedPath() : m_paint.path;
        const Common::Matrix2D mtx = is_hinted ? Common::Matrix2D() : m_mtx;
        clip.IntersectPath(path, mtx, RuleOf(m_paint.winding_clip), m_surface.GetShape(), [&](ScanConverter& shape) {
            m_outliner.AddFill(shape, path, mtx);
            m_surface.GetContext().Spend(shape.GetCellCount(), RenderContext::e_cells);
        });
    }

    void AddFillOutline(ScanConverter& shape) {
        const auto hint = m_paint.clip ? &PathHinter::HintClip : &PathHinter::HintFill;
        if (m_is_hintable && (m_hinter.*hint)(m_paint.path, m_mtx, m_paint.winding_fill))
            m_outliner.AddFill(shape, m_hinter.GetHintedPath(), {});
        else
            m_outliner.AddFill(shape, m_paint.path, m_mtx);
    }

    /// Whether the pen is hardly wider than a pixel in any direction.
    bool IsThin() const {
        constexpr double e_thin = 1.1;
        const double scale = std::max(XScale(m_mtx), YScale(m_mtx));
        return std::abs(m_state.GetLineWidth()) * scale < e_thin;
    }

    /// Thin lines are widened so that they stay visible, but less so on a reduced page.
    double GetDeviceWidth(double scale, bool fits_grid) const {
        const double width = std::abs(m_state.GetLineWidth()) * scale;
        const auto reduction = [this] { return std::sqrt(std::min(1.0, GetZoom(m_surface.GetDeviceMatrix()))); };
        if (m_state.GetLineWidth() == 0)
            return (fits_grid ? e_grid_fit_hairline : e_hairline) * reduction();
        return width < 1 && m_surface.stroke_adjust && !m_paint.is_glyph ? reduction() : width;
    }

    void AddStrokeOutline(ScanConverter& shape) {
        if (m_options.is_bilevel && IsThin())
            return m_outliner.AddPixelLines(shape, m_paint.path, m_mtx,
                                            MakeStyle(m_state, 1 / GetTransformScale(m_mtx), 1));
        const bool fits_grid = m_is_hintable && m_options.pixel_grid_fit;
        if (const double squeeze = GetSqueeze(m_mtx); squeeze > 0)
            return AddSqueezedStrokeOutline(shape, squeeze, fits_grid);
        const double scale = GetTransformScale(m_mtx), width = GetDeviceWidth(scale, fits_grid);
        if (fits_grid && width <= e_widest_hinted_stroke && IsIsotropic(m_mtx) &&
            m_hinter.HintStroke(m_paint.path, m_mtx, width))
            m_outliner.AddStroke(shape, m_hinter.GetHintedPath(), {}, MakeStyle(m_state, m_hinter.GetWidth(), scale));
        else
            m_outliner.AddStroke(shape, m_paint.path, m_mtx, MakeStyle(m_state, width / scale, 1));
    }

    /// Plots are often drawn in the units of their axes. No one width then keeps lines of all directions visible.
    void AddSqueezedStrokeOutline(ScanConverter& shape, double squeeze, bool fits_grid) {
        StrokeStyle style = MakeStyle(m_state, std::abs(m_state.GetLineWidth()), 1);
        if (const double width = GetDeviceWidth(squeeze, fits_grid); width > style.width * squeeze)
            style.least_device_width = width;
        m_outliner.AddStroke(shape, m_paint.path, m_mtx, style);
    }

    /// For the overlap analysis: marks a tracked element that the clip cuts too much.
    template <class AddOutline>
    void TestClippedElement(AddOutline add_outline) {
        OverlapAnalysis* analysis = m_surface.GetPixFmt().GetAnalysis();
        if (!analysis || !analysis->IsTracked())
            return;
        const ClipStack& clip = m_surface.GetClip();
        ScanConverter& shape = m_surface.GetShape();
        double share;
        if (IsInside(shape.Rewind(), clip.GetRect())) {
            share = GetCutShare(shape, clip);
        } else {  // the shape ends where the clip does
            ScanConverter outline;
            outline.Reset(ToRect(m_surface.GetContext().page_box));
            add_outline(outline);
            share = GetCutShare(outline, clip);
        }
        if (share > m_options.analysis.clip_ratio_threshold)
            analysis->MarkElement(OverlapAnalysis::e_clipped);
    }

    Surface& m_surface;
    Element& m_element;
    const GState& m_state;
    const PathPaint& m_paint;
    const RenderOptions& m_options;
    PathOutliner& m_outliner;
    PathHinter& m_hinter;
    const Common::Matrix2D m_mtx;
    const bool m_is_hintable;
};

}  // namespace

PathPaint PathPaint::Of(Element& element) {
    return {
        .path = {element.GetPathTypes(), element.GetPathPoints()},
        .fill = element.IsFilled(),
        .stroke = element.IsStroked(),
        .clip = element.IsClippingPath(),
        .winding_fill = element.IsWindingFill(),
        .winding_clip = element.IsClipWindingFill()
    };
}

void DrawPath(Surface& surface, Element& element, const PathPaint& paint) {
    PathPainter(surface, element, paint).Draw();
}

SolidPaint::SolidPaint(Surface& surface, const GState& state, GState::Side side)
    : m_scope(surface.GetPixFmt(), state.GetPaint(side).color_space, IsOverprinting(state, side),
              state.GetOverprintMode(), PixFmt::e_current_color) {
    const GState::Paint& paint = state.GetPaint(side);
    surface.GetPixFmt().SetFillAlpha(state.GetAISFlag(), GetOpacity(state, side), true);
    m_color = surface.PrepareColor(paint.color_space, paint.color, GetOpacity(state, side));
}

void PaintShape(Surface& surface, Element& element, GState::Side side) {
    const GState& state = *element.GetGState();
    if (IsPattern(state, side)) {
        surface.GetPixFmt().SetFillAlpha(state.GetAISFlag(), GetOpacity(state, side), false);
        FillPattern(surface, state, side);
    } else {
        surface.FillSolid(SolidPaint(surface, state, side).GetColor());
    }
}

}  // namespace vnx::PDF
