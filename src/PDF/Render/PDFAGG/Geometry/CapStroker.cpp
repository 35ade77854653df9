/*
 * Turns polylines into the polygons that outline their stroke, with separate caps for the start of
 * the path, its end and the dashes between. `Stroke` applies the dashes, `GetFigures` drops
 * repeated points, and `Outliner` walks each figure there and back, taking joins and caps from
 * AGG. An open figure gives one polygon, a closed one two.
 */
#include "PDF/Render/PDFAGG/Geometry/CapStroker.h"

#include <agg_math_stroke.h>

namespace vnx::PDF {
namespace {

constexpr double e_same_place = 1e-5;
constexpr double e_dash_tolerance = 1e-6;

using Vertex = agg::vertex_dist;

/// A figure or a dash, without repeated points.
struct Figure {
    std::vector<Vertex> vertices;
    bool is_closed;
};

std::vector<Figure> GetFigures(const Polylines& lines) {
    std::vector<Figure> figures;
    agg::vertex_sequence<Vertex, 6> sequence;
    for (size_t i = 0; i < lines.GetCount(); ++i) {
        const Polylines::Line line = lines.Get(i);
        // A single point that isn't closed paints nothing. A closed one stays, as does a line
        // whose points all coincide, and becomes a dot made of two caps.
        if (line.points.size() == 1 && !line.is_closed)
            continue;
        sequence.remove_all();
        for (const Point& point : line.points)
            sequence.add({point.x, point.y});
        // AGG drops coincident points at the end here and, for a closed line, a last point that
        // repeats the first.
        sequence.close(line.is_closed);

        // With fewer than three distinct points there is no ring to walk, so the figure is stroked
        // as open.
        figures.push_back({{}, line.is_closed && sequence.size() > 2});
        for (unsigned k = 0; k < sequence.size(); ++k)
            figures.back().vertices.push_back(sequence[k]);
    }
    return figures;
}

/// Writes the polygons around figures.
class Outliner {
public:
    Outliner(const CapStroker& pen, Polylines& outline) : m_outline(outline) {
        m_math.width(pen.width);
        // Indexed by `pen.join`, whose values must follow this order; AGG's own enumerators are
        // numbered differently.
        constexpr agg::line_join_e joins[] = {agg::miter_join, agg::round_join, agg::bevel_join};
        m_math.line_join(joins[pen.join]);
        m_math.miter_limit(pen.miter_limit);
        m_math.approximation_scale(pen.approximation_scale);
    }

    void AddClosed(std::vector<Vertex> v) {
        // AGG offsets to one side of the direction of travel, so the second pass, over reversed
        // points, makes the other edge. The two rings run opposite ways, which leaves the inside
        // of a simple figure open under nonzero winding.
        for (int side = 0; side < 2; ++side, std::ranges::reverse(v)) {
            for (size_t i = 0; i < v.size(); ++i)
                AddJoin(v[(i + v.size() - 1) % v.size()], v[i], v[(i + 1) % v.size()]);
            EndPolygon();
        }
    }

    /// A figure of one point is taken to run upward.
    void AddOpen(std::vector<Vertex> v, CapStroker::Cap first, CapStroker::Cap last) {
        for (int side = 0; side < 2; ++side, std::ranges::reverse(v)) {
            // After the reversal `v[0]` is the far end. For a single point the inward neighbour is
            // one unit above, then one below, so the caps face apart and the distance is never 0.
            AddCap(side == 0 ? first : last, v[0], v.size() > 1 ? v[1] : Vertex(v[0].x, v[0].y + 1 - 2 * side));
            for (size_t i = 1; i + 1 < v.size(); ++i)
                AddJoin(v[i - 1], v[i], v[i + 1]);
        }
        // Closed only after both passes, since cap, side, cap and side form one contour.
        EndPolygon();
    }

private:
    static double Distance(const Vertex& a, const Vertex& b) { return agg::calc_distance(a.x, a.y, b.x, b.y); }

    void AddJoin(const Vertex& before, const Vertex& at, const Vertex& after) {
        m_math.calc_join(m_points, before, at, after, Distance(before, at), Distance(at, after));
        for (unsigned i = 0; i < m_points.size(); ++i)
            Emit(m_points[i].x, m_points[i].y);
    }

    void AddCap(CapStroker::Cap cap, const Vertex& end, const Vertex& inward) {
        const bool is_square = cap == CapStroker::e_square_cap, is_round = cap == CapStroker::e_round_cap;
        m_math.line_cap(is_square ? agg::square_cap : is_round ? agg::round_cap : agg::butt_cap);
        m_math.calc_cap(m_points, end, inward, Distance(end, inward));

        // Half the width as a fraction of the segment: width 4 on a segment of length 10 gives
        // 0.2, which puts the tip 2 beyond the end.
        const double beyond = std::abs(m_math.width()) / 2 / Distance(end, inward);
        for (unsigned i = 0; i < m_points.size(); ++i) {
            // The triangle is a butt cap with its tip inserted between the two corners.
            if (i == 1 && cap == CapStroker::e_triangle_cap)
                Emit(end.x + (end.x - inward.x) * beyond, end.y + (end.y - inward.y) * beyond);
            Emit(m_points[i].x, m_points[i].y);
        }
    }

    void Emit(double x, double y) {
        // The first point after `EndPolygon` starts a new contour.
        if (m_is_in_polygon)
            m_outline.LineTo({x, y});
        else
            m_outline.MoveTo({x, y});
        m_is_in_polygon = true;
    }

    void EndPolygon() {
        m_outline.Close();
        m_is_in_polygon = false;
    }

    using Points = agg::pod_bvector<agg::point_d, 6>;
    // Reused for all joins and caps; AGG empties it at the start of each calculation.
    Points m_points;
    agg::math_stroke<Points> m_math;
    Polylines& m_outline;
    bool m_is_in_polygon = false;
};

bool IsAt(const Vertex& vertex, Point point) {
    return std::abs(vertex.x - point.x) <= e_same_place && std::abs(vertex.y - point.y) <= e_same_place;
}

}  // namespace

void CapStroker::Stroke(const Polylines& path, Polylines& outline) const {
    // `outline` must not be the same object as `path`, which is still read below.
    outline.Clear();
    if (path.GetCount() == 0 || dashes.IsBlank())
        return;

    Polylines dashed;
    const CommonRect everywhere(-INFINITY, -INFINITY, INFINITY, INFINITY);
    // When `Apply` returns false the undashed path is stroked.
    const bool is_dashed = !dashes.IsSolid() && dashes.Apply(path, everywhere, dashed, e_dash_tolerance);
    const std::vector<Figure> figures = GetFigures(is_dashed ? dashed : path);

    // Taken from the undashed path: if the pattern opens with a gap, the first dash begins
    // elsewhere and gets `dash_cap`.
    const Point start = path.Get(0).points.front(), end = path.Get(path.GetCount() - 1).points.back();
    Outliner outliner(*this, outline);
    for (const Figure& figure : figures) {
        // Compares addresses, so `figure` must remain a reference. Only the first and last figures
        // can get the path's own caps; open ends in between get `dash_cap`, even without dashes.
        const bool begins_path = &figure == &figures.front() && IsAt(figure.vertices.front(), start);
        const bool ends_path = &figure == &figures.back() && IsAt(figure.vertices.back(), end);
        if (figure.is_closed)
            outliner.AddClosed(figure.vertices);
        else
            outliner.AddOpen(figure.vertices, begins_path ? start_cap : dash_cap, ends_path ? end_cap : dash_cap);
    }
}

}  // namespace vnx::PDF
