#include "PDF/Geometry/CapStroker.h"

#include "PDF/Geometry/LineOutliner.h"

namespace vnx::PDF {
namespace {

constexpr double e_same_place = 1e-5;
constexpr double e_dash_tolerance = 1e-6;

bool IsAt(Point a, Point b) { return std::abs(a.x - b.x) <= e_same_place && std::abs(a.y - b.y) <= e_same_place; }

}  // namespace

void CapStroker::Stroke(const Polylines& path, Polylines& outline) const {
    outline.Clear();
    if (path.GetCount() == 0 || dashes.IsBlank())
        return;

    Polylines dashed;
    const CommonRect everywhere(-INFINITY, -INFINITY, INFINITY, INFINITY);
    const bool is_dashed = !dashes.IsSolid() && dashes.Apply(path, everywhere, dashed, e_dash_tolerance);
    const Polylines& lines = is_dashed ? dashed : path;
    std::vector<Polylines::Line> figures;
    for (size_t i = 0; i < lines.GetCount(); ++i)
        if (const Polylines::Line line = lines.Get(i); line.points.size() > 1 || line.is_closed)
            figures.push_back(line);

    LineOutliner outliner;
    constexpr agg::line_join_e joins[] = {agg::miter_join, agg::round_join, agg::bevel_join};
    outliner.pen.line_join(joins[join]);
    outliner.pen.width(width);
    outliner.pen.miter_limit(miter_limit);
    outliner.pen.approximation_scale(approximation_scale);

    const Point start = path.Get(0).points.front(), end = path.Get(path.GetCount() - 1).points.back();
    for (const Polylines::Line& figure : figures) {
        const bool begins_path = &figure == &figures.front() && IsAt(figure.points.front(), start);
        const bool ends_path = &figure == &figures.back() && IsAt(figure.points.back(), end);
        outliner.Outline(figure, {}, begins_path ? start_cap : dash_cap, ends_path ? end_cap : dash_cap,
                         [&outline](std::span<const Point> part, bool begins_polygon) {
                             if (begins_polygon) {
                                 outline.Close();
                                 outline.MoveTo(part[0]);
                                 part = part.subspan(1);
                             }
                             for (const Point& point : part)
                                 outline.LineTo(point);
                         });
    }
    outline.Close();
}

}  // namespace vnx::PDF
