#include "PDF/Render/PDFAGG/Paths/PathOutliner.h"

#include <cmath>
#include <utility>

#include "Common/PlaneGeometry.h"
#include "PDF/Geometry/LineOutliner.h"

namespace vnx::PDF {
namespace {

// In device pixels. The number of pieces in a round join or cap grows with the width.
constexpr double e_widest_stroke = 1e7;
constexpr double e_widest_fine_stroke = 1e4;
/// The caps of dashes that repeat more often leave no gap that could be seen.
constexpr double e_least_capped_period = 0.1;
/// Finer dashes only tint their line, and longer ones in the same proportion do that as well.
constexpr double e_least_period = 0.125;
/// The scan converter can't tell dashes this fine from their gaps.
constexpr double e_solid_period = 1.0 / 256;

constexpr size_t e_points_at_once = 4096;

constexpr CapStroker::Cap caps[] = {CapStroker::e_butt_cap, CapStroker::e_round_cap, CapStroker::e_square_cap};
// A miter beyond the limit becomes a bevel, where the library's default would cut it off.
constexpr agg::line_join_e joins[] = {agg::miter_join_revert, agg::round_join, agg::bevel_join};

bool IsDot(const Polylines::Line& line) {
    const Point first = line.points[0];
    return std::ranges::all_of(line.points, [first](Point p) { return p.x == first.x && p.y == first.y; });
}

/// One pixel of each column that the line crosses, or of each row where it is steep.
void AddPixels(ScanConverter& shape, Point from, Point to) {
    const CommonRect& clip = shape.GetClipBox();
    const bool is_steep = std::abs(to.y - from.y) > std::abs(to.x - from.x);
    // "Along" the line is x, or y where it is steep.
    const auto along = [is_steep](Point p) { return is_steep ? p.y : p.x; };
    const auto across = [is_steep](Point p) { return is_steep ? p.x : p.y; };
    if (along(to) < along(from))
        std::swap(from, to);
    const double length = along(to) - along(from);
    const double slope = length > 0 ? (across(to) - across(from)) / length : 0;
    const double first = std::floor(along(from)), end = std::max(first + 1, std::ceil(along(to)));
    const double clip_start = std::floor(is_steep ? clip.y1 : clip.x1), clip_end = is_steep ? clip.y2 : clip.x2;
    const auto get_row = [&](double step) {
        const double middle = std::clamp(step + 0.5 - along(from), 0.0, length);
        return std::floor(across(from) + slope * middle);
    };
    const double last_step = std::min(end, std::ceil(clip_end));
    for (double start = std::max(first, clip_start); start < last_step;) {
        const double row = get_row(start);
        double stop = start + 1;
        while (stop < last_step && get_row(stop) == row)
            ++stop;
        const CommonRect run = is_steep ? CommonRect(row, start, row + 1, stop) : CommonRect(start, row, stop, row + 1);
        shape.AddQuad(TransformCorners(run, {}));
        start = stop;
    }
}

}  // namespace

PathOutliner::PathOutliner() : mp_stroker(std::make_unique<LineOutliner>()) {}
PathOutliner::~PathOutliner() = default;

void PathOutliner::AddFill(ScanConverter& shape, const PathView& path, const Common::Matrix2D& mtx, double fineness) {
    for (PathView rest = path; !rest.operators.empty();) {
        rest = m_lines.Flatten(rest, mtx,
                               {.scale = fineness, .visible = &shape.GetClipBox(), .enough_points = e_points_at_once});
        for (size_t i = 0; i < m_lines.GetCount(); ++i) {
            const std::span<const Point> points = m_lines.Get(i).points;
            shape.MoveTo(points[0].x, points[0].y);
            for (const Point& point : points.subspan(1))
                shape.LineTo(point.x, point.y);
        }
    }
}

void PathOutliner::AddStroke(ScanConverter& shape, const PathView& path, const Common::Matrix2D& mtx,
                             const StrokeStyle& style) {
    const double scale = GetTransformScale(mtx);
    const double width = std::min(std::abs(style.width), e_widest_stroke / scale);
    if (!IsInvertible(mtx) || !std::isnormal(scale) || !std::isfinite(width) || style.dashes.IsBlank())
        return;

    mp_stroker->pen.line_join(joins[style.join]);
    mp_stroker->pen.miter_limit(style.miter_limit);

    m_lines.Flatten(path, {}, {.scale = scale, .angle_tolerance = width * scale > 1 ? 0.2 : 0});
    const Polylines& lines = CutIntoDashes(style, width, shape.GetClipBox(), mtx);

    // `to_pen` leads to the space in which the pen is round.
    const auto stroke = [&](double pen, const Common::Matrix2D& to_pen, const Common::Matrix2D& to_device) {
        mp_stroker->pen.width(pen);
        mp_stroker->pen.approximation_scale(std::min(GetTransformScale(to_device), e_widest_fine_stroke / pen));
        const auto add_part = [&](std::span<const Point> part, bool begins_polygon) {
            for (const Point& point : part) {
                const Point next = to_device.Mult(point);
                if (std::exchange(begins_polygon, false))
                    shape.MoveTo(next.x, next.y);
                else
                    shape.LineTo(next.x, next.y);
            }
        };
        for (size_t i = 0; i < lines.GetCount(); ++i) {
            const Polylines::Line line = lines.Get(i);
            // A line without length shows only by its round caps.
            if (style.cap == StrokeStyle::e_round_cap ? line.points.size() > 1 || line.is_closed : !IsDot(line))
                mp_stroker->Outline(line, to_pen, caps[style.cap], caps[style.cap], add_part);
        }
    };
    if (std::isnormal(width))
        stroke(width, {}, mtx);
    if (style.least_device_width > 0) {
        // Both outlines must wind the same way, or they cancel.
        const Common::Matrix2D flip(1, 0, 0, std::copysign(1, mtx.Determinant()), 0, 0);
        stroke(style.least_device_width, flip * mtx, flip);
    }
}

void PathOutliner::AddPixelLines(ScanConverter& shape, const PathView& path, const Common::Matrix2D& mtx,
                                 const StrokeStyle& style) {
    const double scale = GetTransformScale(mtx);
    if (!IsInvertible(mtx) || !std::isnormal(scale) || style.dashes.IsBlank())
        return;
    m_lines.Flatten(path, {}, {.scale = scale});
    const Polylines& lines = CutIntoDashes(style, 1 / scale, shape.GetClipBox(), mtx);
    for (size_t i = 0; i < lines.GetCount(); ++i) {
        const Polylines::Line line = lines.Get(i);
        if (style.cap == StrokeStyle::e_round_cap ? line.points.size() == 1 && !line.is_closed : IsDot(line))
            continue;
        const size_t count = line.points.size();
        for (size_t k = 0; k + !line.is_closed < count; ++k)
            AddPixels(shape, mtx.Mult(line.points[k]), mtx.Mult(line.points[(k + 1) % count]));
    }
}

/// The flattened path itself when it is solid, or as good as that.
const Polylines& PathOutliner::CutIntoDashes(const StrokeStyle& style, double width, const CommonRect& clip_box,
                                             const Common::Matrix2D& mtx) {
    const DashPattern& dashes = style.dashes;
    if (dashes.IsSolid() || (style.cap != StrokeStyle::e_butt_cap &&
                             dashes.GetPeriod() < std::min(width, e_least_capped_period / GetTransformScale(mtx))))
        return m_lines;
    const double reach = width * std::max(1.0, style.miter_limit);
    const CommonRect visible = Grown(TransformRect(clip_box, mtx.Inverse()), reach);
    const double most_scale = std::max(XScale(mtx), YScale(mtx));
    if (dashes.GetPeriod() * most_scale < e_solid_period)
        return m_lines;
    return dashes.WithLeastPeriod(e_least_period / most_scale).Apply(m_lines, visible, m_dashes) ? m_dashes : m_lines;
}

}  // namespace vnx::PDF
