/*
 * Turns paths into polygons in a scan converter. A fill is flattened straight into device pixels;
 * a stroke is flattened, dashed and outlined in the path's own units, and only its outline goes
 * through the matrix, so that an uneven matrix also shapes the pen. The line buffers and the
 * stroker are reused by each call, so one object can serve only one call at a time.
 */
#include "PDF/Render/PDFAGG/Geometry/PathOutliner.h"

#include <agg_vcgen_stroke.h>

namespace vnx::PDF {
namespace {

// In device pixels. The number of pieces in a round join or cap grows with the width.
constexpr double e_widest_stroke = 1e7;
constexpr double e_widest_fine_stroke = 1e4;

// Indexed by the style's cap and join, which must lie in 0 to 2, so the order of both lists
// matters.
constexpr agg::line_cap_e caps[] = {agg::butt_cap, agg::round_cap, agg::square_cap};
// A miter beyond the limit becomes a bevel, where the library's default would cut it off.
constexpr agg::line_join_e joins[] = {agg::miter_join_revert, agg::round_join, agg::bevel_join};

bool IsDot(const Polylines::Line& line) {
    const Point first = line.points[0];
    return std::ranges::all_of(line.points, [first](Point p) { return p.x == first.x && p.y == first.y; });
}

}  // namespace

PathOutliner::PathOutliner() : mp_stroker(std::make_unique<agg::vcgen_stroke>()) {}
PathOutliner::~PathOutliner() = default;

void PathOutliner::AddFill(ScanConverter& shape, const PathView& path, const Common::Matrix2D& mtx, double fineness) {
    m_lines.Flatten(path, mtx, {.scale = fineness, .visible = &shape.GetClipBox()});
    for (size_t i = 0; i < m_lines.GetCount(); ++i) {
        const std::span<const Point> points = m_lines.Get(i).points;
        shape.MoveTo(points[0].x, points[0].y);
        for (const Point& point : points.subspan(1))
            shape.LineTo(point.x, point.y);
    }
}

void PathOutliner::AddStroke(ScanConverter& shape, const PathView& path, const Common::Matrix2D& mtx,
                             const StrokeStyle& style) {
    const double scale = GetTransformScale(mtx);
    // The limit is in device pixels and the width in path units: at a scale of 2, a width is held
    // to 5e6.
    const double width = std::min(std::abs(style.width), e_widest_stroke / scale);
    if (!IsInvertible(mtx) || !std::isnormal(scale) || !std::isnormal(width) || style.dashes.IsBlank())
        return;

    mp_stroker->width(width);
    mp_stroker->line_cap(caps[style.cap]);
    mp_stroker->line_join(joins[style.join]);
    mp_stroker->miter_limit(style.miter_limit);
    // Above 1e4 device pixels of width, arcs get coarser in proportion: a width of 50000 at a
    // scale of 2 gets 0.2 instead of 2.
    mp_stroker->approximation_scale(std::min(scale, e_widest_fine_stroke / width));

    m_lines.Flatten(path, {}, {.scale = scale, .angle_tolerance = width * scale > 1 ? 0.2 : 0});
    const Polylines* lines = &m_lines;
    if (!style.dashes.IsSolid()) {
        // Room around the clip box, in path units, for what the stroke adds beside its line: a
        // miter can stand out by half the width times the limit.
        const double reach = width * std::max(1.0, style.miter_limit);
        if (style.dashes.Apply(m_lines, Grown(TransformRect(shape.GetClipBox(), mtx.Inverse()), reach), m_dashes))
            lines = &m_dashes;
    }
    for (size_t i = 0; i < lines->GetCount(); ++i)
        AddStrokedLine(shape, lines->Get(i), mtx);
}

void PathOutliner::AddStrokedLine(ScanConverter& shape, const Polylines::Line& line, const Common::Matrix2D& mtx) {
    agg::vcgen_stroke& stroker = *mp_stroker;
    stroker.remove_all();
    for (const Point& point : line.points)
        stroker.add_vertex(point.x, point.y, agg::path_cmd_line_to);

    if (IsDot(line)) {
        // A line without length shows only by its round caps, and the stroker needs a direction for those.
        if (stroker.line_cap() != agg::round_cap || (line.points.size() == 1 && !line.is_closed))
            return;
        // AGG drops vertices that coincide, so a step of a 1024th of the width supplies the
        // direction.
        stroker.add_vertex(line.points[0].x + stroker.width() / 1024, line.points[0].y, agg::path_cmd_line_to);
    } else if (line.is_closed) {
        stroker.add_vertex(0, 0, unsigned{agg::path_cmd_end_poly} | agg::path_flags_close);
    }

    stroker.rewind(0);
    double x = 0, y = 0;
    for (unsigned command; !agg::is_stop(command = stroker.vertex(&x, &y));) {
        const Point point = mtx.Mult(Point{x, y});
        // The end-of-polygon commands match neither test and are passed over, since the scan
        // converter closes each polygon itself.
        if (agg::is_move_to(command))
            shape.MoveTo(point.x, point.y);
        else if (agg::is_vertex(command))
            shape.LineTo(point.x, point.y);
    }
}

}  // namespace vnx::PDF
