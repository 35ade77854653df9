#include "PDF/Redact/PathCutter.h"

#include <algorithm>
#include <cmath>

#include "PDF/Geometry/PathBounds.h"
#include "PDF/Geometry/Polylines.h"

namespace vnx::PDF::Redact {

using Common::CombinePolygons;
using Common::Outlines;
using Common::PolygonFill;
using Common::PolygonOperation;

namespace {

constexpr double e_steps_per_unit = 8;  ///< fine enough for print

Outlines ToOutlines(const Polylines& lines) {
    Outlines outlines;
    for (size_t i = 0; i < lines.GetCount(); ++i)
        outlines.emplace_back(lines.Get(i).points.begin(), lines.Get(i).points.end());
    return outlines;
}

/// None where all of it stays.
std::optional<PathData> CutArea(const Outlines& figure, bool is_winding, const Outlines& kept_area) {
    const PolygonFill fill = is_winding ? PolygonFill::e_non_zero : PolygonFill::e_even_odd;
    if (CombinePolygons(PolygonOperation::e_difference, figure, kept_area, fill).empty())
        return {};
    return ToPath(CombinePolygons(PolygonOperation::e_intersection, figure, kept_area, fill));
}

/// How far the ink of a line reaches on the page.
double GetReach(const Element& path) {
    const GState& state = *path.GetGState();
    const Common::Matrix2D& m = path.GetCTM();
    const double corner = state.GetLineJoin() == GState::e_miter_join ? std::max(1.0, state.GetMiterLimit()) : 1;
    const double scale = std::max(std::hypot(m.m_a, m.m_b), std::hypot(m.m_c, m.m_d));
    return state.GetLineWidth() / 2 * corner * scale;
}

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

bool IsLineTouched(const Element& path, const Polylines& lines, const PageRedactions& redactions) {
    const double reach = GetReach(path);
    bool is_touched = false;
    ForEachSegment(lines, [&](Point from, Point to, bool) {
        const Point a = path.GetCTM().Mult(from), b = path.GetCTM().Mult(to);
        CommonRect box = CommonRect(a.x, a.y, b.x, b.y).Normalized();
        box.Inflate(reach);
        is_touched = is_touched || ClassifyBox(box, redactions) != e_untouched;
    });
    return is_touched;
}

bool IsKept(Point point, const PageRedactions& redactions) {
    const auto has_point = [&](const Redactor::Redaction& redaction) {
        return redaction.bbox.Contains(point.x, point.y);
    };
    return std::ranges::none_of(redactions.positive, has_point) &&
           (redactions.negative.empty() || std::ranges::any_of(redactions.negative, has_point));
}

Point Interpolate(Point a, Point b, double share) { return {a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share}; }

/// Where a line from `a` to `b` on the page may come into or leave an area, from 0 to 1.
std::vector<double> GetCuts(Point a, Point b, const PageRedactions& redactions) {
    std::vector<double> cuts{0, 1};
    const auto add = [&](double from, double to, double edge) {
        if (const double share = (edge - from) / (to - from); share > 0 && share < 1)
            cuts.push_back(share);
    };
    for (const auto* list : {&redactions.positive, &redactions.negative})
        for (const auto& redaction : *list) {
            add(a.x, b.x, redaction.bbox.x1);
            add(a.x, b.x, redaction.bbox.x2);
            add(a.y, b.y, redaction.bbox.y1);
            add(a.y, b.y, redaction.bbox.y2);
        }
    std::ranges::sort(cuts);
    return cuts;
}

std::vector<PathRemainder::Line> CutLines(const Element& path, const Polylines& lines,
                                          const PageRedactions& redactions) {
    std::vector<PathRemainder::Line> kept;
    double length = 0;
    bool continues = false;
    ForEachSegment(lines, [&](Point from, Point to, bool is_first) {
        if (is_first) {
            length = 0;
            continues = false;
        }
        const Point a = path.GetCTM().Mult(from), b = path.GetCTM().Mult(to);
        const std::vector<double> cuts = GetCuts(a, b, redactions);
        const double segment_length = std::hypot(to.x - from.x, to.y - from.y);
        for (size_t i = 1; i < cuts.size(); ++i) {
            const bool is_kept = IsKept(Interpolate(a, b, (cuts[i - 1] + cuts[i]) / 2), redactions);
            if (is_kept && !continues) {
                const Point start = Interpolate(from, to, cuts[i - 1]);
                kept.push_back({{}, length + cuts[i - 1] * segment_length});
                kept.back().path.MoveTo(start.x, start.y);
            }
            if (is_kept) {
                const Point end = cuts[i] == 1 ? to : Interpolate(from, to, cuts[i]);
                kept.back().path.LineTo(end.x, end.y);
            }
            continues = is_kept;
        }
        length += segment_length;
    });
    return kept;
}

}  // namespace

PathRemainder CutPath(const Element& path, const Outlines& kept_area, const PageRedactions& redactions) {
    const Common::Matrix2D& m = path.GetCTM();
    const double scale = std::max(std::hypot(m.m_a, m.m_b), std::hypot(m.m_c, m.m_d));
    Polylines lines;
    lines.Flatten({path.GetPathTypes(), path.GetPathPoints()}, {}, {.scale = scale * e_steps_per_unit});
    const Outlines figure = ToOutlines(lines);

    PathRemainder rest;
    if (path.IsFilled())
        rest.area = CutArea(figure, path.IsWindingFill(), kept_area);
    if (path.IsClippingPath())
        rest.clip = CutArea(figure, path.IsClipWindingFill(), kept_area);
    const bool is_line_touched = path.IsStroked() && IsLineTouched(path, lines, redactions);
    rest.is_whole = !rest.area && !rest.clip && !is_line_touched;
    if (path.IsStroked() && !rest.is_whole)
        rest.lines = CutLines(path, lines, redactions);
    return rest;
}

}  // namespace vnx::PDF::Redact
