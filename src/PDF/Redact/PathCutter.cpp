/*
 * Cuts the places of redactions out of a path: its filled area, its clip and its stroked lines.
 * The path is flattened once into straight segments. Decisions are made on the page, where the
 * areas lie, and the results go back to the path's own space. Fill and clip are cut as closed
 * figures, which get new edges along the areas. Strokes are split as open lines instead, since a
 * new edge there would be drawn as ink. They are split only once some part of the path is found to
 * be touched.
 */
#include "PDF/Redact/PathCutter.h"

#include <algorithm>
#include <cmath>

#include "Common/Boxes.h"
#include "Common/PlaneGeometry.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF/Geometry/Polylines.h"
#include "PDF/Redact/RectangleCut.h"

namespace vnx::PDF::Redact {

using Common::Outlines;
using Common::PolygonFill;

namespace {

constexpr double e_steps_per_unit = 8;  ///< fine enough for print
/// Far too little to be seen, but more than the rounding of what is written: what was cut once lies outside the area
/// when the next page that shares the form has it cut again.
constexpr double e_margin = 0.01;

Outlines ToOutlines(const Polylines& lines) {
    Outlines outlines;
    for (size_t i = 0; i < lines.GetCount(); ++i)
        outlines.emplace_back(lines.Get(i).points.begin(), lines.Get(i).points.end());
    return outlines;
}

/// None where all of it stays. The figure lies on the page.
std::optional<PathData> CutArea(Outlines figure, bool is_winding, const Areas& areas,
                                const Common::Matrix2D& from_page) {
    const PolygonFill fill = is_winding ? PolygonFill::e_non_zero : PolygonFill::e_even_odd;
    bool is_cut = false;
    if (areas.removes_rest) {
        Outlines kept;
        // Each round takes what it keeps out of the figure, so a place that two kept areas share
        // is kept once. Otherwise it would be wound twice, and an even-odd fill would leave it
        // empty.
        for (const CommonRect& area : areas.kept) {
            if (!HasArea(area))
                continue;
            std::ranges::move(CutInside(figure, area), std::back_inserter(kept));
            figure = CutOutside(figure, area);
        }
        // What is left now lies outside every kept area, and is lost.
        is_cut = !figure.empty();
        figure = std::move(kept);
    }
    for (const CommonRect& area : areas.removed) {
        if (!HasArea(area) || !ReachesInto(figure, fill, area))
            continue;
        figure = CutOutside(figure, Grown(area, e_margin));
        is_cut = true;
    }
    // An empty path says that nothing remains; none says that the old figure stays.
    return is_cut ? std::optional(ToPath(MapOutlines(std::move(figure), from_page))) : std::nullopt;
}

// Includes the segment that closes an outline. A closed outline of a single point gives one
// segment without length, marked as the first; an open one gives none.
template <class Work>
void ForEachSegment(const Polylines& lines, Work work) {
    for (size_t i = 0; i < lines.GetCount(); ++i) {
        const auto [points, is_closed] = lines.Get(i);
        for (size_t k = 1; k < points.size(); ++k)
            work(points[k - 1], points[k], k == 1);
        if (is_closed && !points.empty())
            work(points.back(), points.front(), points.size() == 1);
    }
}

// Tests the box round each segment, so a slanting line may count as touched by an area it only
// passes near. CutLines then decides stretch by stretch.
bool IsLineTouched(const Element& path, const Polylines& lines, const Areas& areas) {
    const double reach = GetReach(path);
    bool is_touched = false;
    ForEachSegment(lines, [&](Point from, Point to, bool) {
        const Point a = path.GetCTM().Mult(from), b = path.GetCTM().Mult(to);
        CommonRect box = CommonRect(a.x, a.y, b.x, b.y).Normalized();
        box.Inflate(reach);
        is_touched = is_touched || ClassifyBox(box, areas) != e_untouched;
    });
    return is_touched;
}

bool IsKept(Point point, const Areas& areas) {
    const auto has_point = [&](const CommonRect& area) { return area.Contains(point.x, point.y); };
    return std::ranges::none_of(areas.removed, has_point) &&
           (!areas.removes_rest || std::ranges::any_of(areas.kept, has_point));
}

Point Interpolate(Point a, Point b, double share) { return {a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share}; }

/// Where a line from `a` to `b` on the page may come into or leave an area, from 0 to 1.
std::vector<double> GetCuts(Point a, Point b, const Areas& areas) {
    std::vector<double> cuts{0, 1};
    const auto add = [&](double from, double to, double edge) {
        // The whole line through an edge counts, even beyond the area's corners. A needless cut
        // does no harm, as CutLines judges each stretch by its middle. For a segment parallel to
        // the edge this divides by zero, and the infinity or NaN fails the test.
        if (const double share = (edge - from) / (to - from); share > 0 && share < 1)
            cuts.push_back(share);
    };
    for (const auto* list : {&areas.removed, &areas.kept})
        for (const CommonRect& area : *list) {
            add(a.x, b.x, area.x1);
            add(a.x, b.x, area.x2);
            add(a.y, b.y, area.y1);
            add(a.y, b.y, area.y2);
        }
    std::ranges::sort(cuts);
    return cuts;
}

// With an area removed from x = 2 to 4 and no transform, a segment from (0, 0) to (10, 0) through
// it has the cuts 0, 0.2, 0.4 and 1. That leaves a line from 0 to 2 with start 0, and one from 4
// to 10 with start 4. A closed outline comes back as open lines, not joined where it began.
std::vector<PathRemainder::Line> CutLines(const Element& path, const Polylines& lines, const Areas& areas) {
    std::vector<PathRemainder::Line> kept;
    double length = 0;
    bool continues = false;
    ForEachSegment(lines, [&](Point from, Point to, bool is_first) {
        if (is_first) {
            length = 0;
            continues = false;
        }
        const Point a = path.GetCTM().Mult(from), b = path.GetCTM().Mult(to);
        const std::vector<double> cuts = GetCuts(a, b, areas);
        // Measured in the path's own space and not on the page, as dashes are.
        const double segment_length = std::hypot(to.x - from.x, to.y - from.y);
        for (size_t i = 1; i < cuts.size(); ++i) {
            const bool is_kept = IsKept(Interpolate(a, b, (cuts[i - 1] + cuts[i]) / 2), areas);
            const Point point = Interpolate(from, to, cuts[i - 1]);
            if (is_kept && !continues) {
                kept.push_back({{}, length + cuts[i - 1] * segment_length});
                kept.back().path.MoveTo(point.x, point.y);
            } else if (!is_kept && continues && i > 1) {
                // Not needed in the first stretch of a segment (i is 1): the segment before has
                // already drawn the line up to here.
                kept.back().path.LineTo(point.x, point.y);
            }
            continues = is_kept;
        }
        if (continues)
            kept.back().path.LineTo(to.x, to.y);
        length += segment_length;
    });
    return kept;
}

}  // namespace

double GetReach(const Element& path) {
    if (!path.IsStroked())
        return 0;
    const GState& state = *path.GetGState();
    const Common::Matrix2D& m = path.GetCTM();
    // A mitred corner sticks out by up to half the width times the limit: width 2, limit 10 and
    // scale 1 give a reach of 10.
    const double corner = state.GetLineJoin() == GState::e_miter_join ? std::max(1.0, state.GetMiterLimit()) : 1;
    const double scale = std::max(XScale(m), YScale(m));
    return state.GetLineWidth() / 2 * corner * scale;
}

PathRemainder CutPath(const Element& path, const Areas& areas) {
    const Common::Matrix2D& m = path.GetCTM();
    const double scale = std::max(XScale(m), YScale(m));
    Polylines lines;
    lines.Flatten({path.GetPathTypes(), path.GetPathPoints()}, {}, {.scale = scale * e_steps_per_unit});
    const Outlines figure = MapOutlines(ToOutlines(lines), m);

    PathRemainder rest;
    if (path.IsFilled())
        rest.area = CutArea(figure, path.IsWindingFill(), areas, m.Inverse());
    if (path.IsClippingPath())
        rest.clip = CutArea(figure, path.IsClipWindingFill(), areas, m.Inverse());
    const bool is_line_touched = path.IsStroked() && IsLineTouched(path, lines, areas);
    rest.is_whole = !rest.area && !rest.clip && !is_line_touched;
    // Once the fill or the clip has changed, the lines are listed too, even if no area touches
    // them, so that the remainder is complete.
    if (path.IsStroked() && !rest.is_whole)
        rest.lines = CutLines(path, lines, areas);
    return rest;
}

}  // namespace vnx::PDF::Redact
