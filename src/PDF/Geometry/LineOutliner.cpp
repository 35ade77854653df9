#include "PDF/Geometry/LineOutliner.h"

#include <numbers>

namespace vnx::PDF {
namespace {

constexpr size_t e_points_at_once = 1024;

}  // namespace

/// Leaves out repeated points.
void LineOutliner::ReadLine(const Polylines::Line& line, const Common::Matrix2D& to_pen) {
    std::vector<Vertex>& v = m_vertices;
    v.clear();
    m_is_tight.clear();
    for (const Point& point : line.points) {
        const Point at = to_pen.Mult(point);
        const Vertex vertex(at.x, at.y);
        if (v.empty() || v.back()(vertex))  // this also sets the distance
            v.push_back(vertex);
    }
    while (line.is_closed && v.size() > 1 && !v.back()(v.front()))
        v.pop_back();
    m_is_closed = line.is_closed && v.size() > 2;
}

void LineOutliner::Outline(const Polylines::Line& line, const Common::Matrix2D& to_pen, Cap first, Cap last,
                           const PolygonUser& use) {
    m_polygon.points.clear();  // a failure may have left some
    m_is_polygon_begun = false;
    ReadLine(line, to_pen);
    const std::vector<Vertex>& v = m_vertices;
    const size_t count = v.size();
    const auto add_corner = [&](size_t i, bool is_way_back) {
        AddCorner(i, is_way_back);
        if (m_polygon.points.size() > e_points_at_once)
            PassOn(use, false);
    };
    if (m_is_closed) {
        for (size_t i = 0; i < count; ++i)
            add_corner(i, false);
        PassOn(use, true);
        for (size_t i = count; i-- > 0;)
            add_corner(i, true);
    } else if (count == 1) {
        AddCap(first, v[0], Vertex(v[0].x, v[0].y + 1), 1);
        AddCap(last, v[0], Vertex(v[0].x, v[0].y - 1), 1);
    } else {
        AddCap(first, v[0], v[1], v[0].dist);
        for (size_t i = 1; i + 1 < count; ++i)
            add_corner(i, false);
        AddCap(last, v[count - 1], v[count - 2], v[count - 2].dist);
        for (size_t i = count - 1; i-- > 1;)
            add_corner(i, true);
    }
    PassOn(use, true);
}

void LineOutliner::AddCorner(size_t index, bool is_way_back) {
    const std::vector<Vertex>& v = m_vertices;
    const Vertex &at = v[index], *from = &v[index > 0 ? index - 1 : v.size() - 1],
                 *to = &v[index + 1 < v.size() ? index + 1 : 0];
    double length = from->dist, next_length = at.dist;
    if (is_way_back) {
        std::swap(from, to);
        std::swap(length, next_length);
    }

    if (agg::cross_product(from->x, from->y, at.x, at.y, to->x, to->y) > 0) {  // the inner side
        const double reach = pen.width() / 2, half_side = std::min(length, next_length) / 2;
        const Point a{(at.y - from->y) / length, (from->x - at.x) / length};
        const Point b{(to->y - at.y) / next_length, (at.x - to->x) / next_length};
        const double cosine = a.x * b.x + a.y * b.y;
        if (reach * reach * (1 - cosine) > half_side * half_side * (1 + cosine)) {
            // The corner cuts off more than its half of a side. Around a tight bend that would leave a hole.
            if (m_is_tight.empty())
                FindTightBends();
            if (m_is_tight[index]) {
                m_polygon.add({at.x + a.x * reach, at.y + a.y * reach});
                m_polygon.add({at.x, at.y});
                m_polygon.add({at.x + b.x * reach, at.y + b.y * reach});
                return;
            }
        }
    }
    pen.calc_join(m_polygon, *from, at, *to, length, next_length);
}

/// Finds the corners where the line turns back, to either side, on a smaller round than twice its own width.
void LineOutliner::FindTightBends() {
    constexpr double enough = std::numbers::pi;
    const std::vector<Vertex>& v = m_vertices;
    const size_t count = v.size(), begin = m_is_closed ? 0 : 1, end = m_is_closed ? 2 * count : count - 1;
    m_is_tight.assign(count, false);
    for (const int side : {1, -1}) {
        double turned = 0;  // further than a round as wide as that would have turned
        for (size_t i = begin, first = begin; i < end; ++i) {
            const Vertex &from = v[(i + count - 1) % count], &at = v[i % count], &to = v[(i + 1) % count];
            const Point a{at.x - from.x, at.y - from.y}, b{to.x - at.x, to.y - at.y};
            turned += side * std::atan2(a.x * b.y - a.y * b.x, a.x * b.x + a.y * b.y);
            if (turned <= 0)
                first = i + 1;
            for (; turned > enough && first <= i; ++first)
                m_is_tight[first % count] = true;
            turned = std::max(turned, 0.0) - at.dist / (2 * pen.width());
        }
    }
}

void LineOutliner::AddCap(Cap cap, const Vertex& end, const Vertex& inward, double distance) {
    const bool is_square = cap == CapStroker::e_square_cap, is_round = cap == CapStroker::e_round_cap;
    pen.line_cap(is_square ? agg::square_cap : is_round ? agg::round_cap : agg::butt_cap);
    pen.calc_cap(m_polygon, end, inward, distance);
    if (cap == CapStroker::e_triangle_cap) {
        const double beyond = std::abs(pen.width()) / 2 / distance;
        const Point tip{end.x + (end.x - inward.x) * beyond, end.y + (end.y - inward.y) * beyond};
        m_polygon.points.insert(m_polygon.points.end() - 1, tip);
    }
}

void LineOutliner::PassOn(const PolygonUser& use, bool ends_polygon) {
    use(m_polygon.points, !m_is_polygon_begun);
    m_polygon.points.clear();
    m_is_polygon_begun = !ends_polygon;
}

}  // namespace vnx::PDF
