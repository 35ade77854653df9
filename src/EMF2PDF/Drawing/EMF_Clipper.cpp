#include "EMF2PDF/Drawing/EMF_Clipper.h"

#include <random>

#include "Common/Exception.h"
#include "Common/NumberText.h"

namespace vnx::PDF::EMF {

using Common::Outlines;

namespace {

/// Points that are written or combined, beyond one for each byte: far more than any drawing has.
constexpr size_t e_max_points = 2'000'000;

size_t CountPoints(const Outlines& area) {
    size_t count = 0;
    for (const std::vector<Point>& outline : area)
        count += outline.size();
    return count;
}

struct Edge {
    Point from, to;
};

double GetSide(const Edge& edge, Point point) {
    return (edge.to.x - edge.from.x) * (point.y - edge.from.y) - (edge.to.y - edge.from.y) * (point.x - edge.from.x);
}

bool DoCross(const Edge& a, const Edge& b) {
    return GetSide(a, b.from) * GetSide(a, b.to) < 0 && GetSide(b, a.from) * GetSide(b, a.to) < 0;
}

/// How many crossings the outlines have, judged by some pairs of their edges.
double EstimateCrossings(const Outlines& a, const Outlines& b) {
    constexpr size_t e_few = 100, e_samples = 2000;
    std::vector<Edge> edges;
    for (const Outlines* area : {&a, &b})
        for (const std::vector<Point>& outline : *area)
            for (size_t i = 0; i < outline.size(); ++i)
                edges.push_back({outline[i], outline[(i + 1) % outline.size()]});
    if (edges.size() < e_few)
        return 0;
    std::minstd_rand random;
    size_t count = 0;
    for (size_t i = 0; i < e_samples; ++i)
        count += DoCross(edges[random() % edges.size()], edges[random() % edges.size()]);
    return double(count) / e_samples * edges.size() * edges.size() / 2;
}

}  // namespace

EMF_Clipper::EMF_Clipper(ElementWriter& writer, size_t file_size)
    : m_writer(writer), m_point_budget(e_max_points + file_size) {}

void EMF_Clipper::SpendPoints(size_t count) {
    VNX_CHECK(count <= m_point_budget, "There are too many clip regions");
    m_point_budget -= count;
}

Outlines EMF_Clipper::Combine(Common::PolygonOperation operation, const Outlines& a, const Outlines& b,
                              Common::PolygonFill fill) {
    constexpr double e_crossing_cost = 10;  // each takes as long as so many points
    SpendPoints(CountPoints(a) + CountPoints(b));
    SpendPoints(size_t(e_crossing_cost * EstimateCrossings(a, b)));
    return CombinePolygons(operation, a, b, fill, fill);
}

Outlines EMF_Clipper::Move(const Outlines& area, Point offset) {
    SpendPoints(CountPoints(area));
    Outlines moved = area;
    for (std::vector<Point>& outline : moved)
        for (Point& point : outline)
            point = {point.x + offset.x, point.y + offset.y};
    return moved;
}

void EMF_Clipper::EmitClipPath(const Outlines& area) {
    std::string content;  // without the state that an element would bring along
    for (const std::vector<Point>& outline : area) {
        for (const Point& point : outline)
            content += Common::DoubleToAscii(point.x) + ' ' + Common::DoubleToAscii(point.y) +
                       (&point == &outline.front() ? " m " : " l ");
        content += "h ";
    }
    m_writer.WriteString(content + "W* n\n");
}

void EMF_Clipper::Close() {
    if (std::exchange(m_is_open, false))
        m_writer.EndGroup();
    mp_open_clip = mp_open_meta = nullptr;
}

bool EMF_Clipper::Open(const EMF_DCState& dc) {
    if ((dc.mp_clip && dc.mp_clip->empty()) || (dc.mp_meta && dc.mp_meta->empty()))
        return false;
    // Many programs set the same clip again for everything they draw.
    constexpr size_t e_few = 10;
    const auto is_same = [](const auto& a, const auto& b) {
        return a == b || (a && b && a->size() <= e_few && *a == *b);
    };
    if (is_same(mp_open_clip, dc.mp_clip) && is_same(mp_open_meta, dc.mp_meta)) {
        mp_open_clip = dc.mp_clip;
        mp_open_meta = dc.mp_meta;
        return true;
    }
    for (const auto& area : {dc.mp_clip, dc.mp_meta})
        SpendPoints(area ? CountPoints(*area) : 0);
    Close();
    if (!dc.mp_clip && !dc.mp_meta)
        return true;
    m_writer.BeginGroup();
    m_is_open = true;
    mp_open_clip = dc.mp_clip;
    mp_open_meta = dc.mp_meta;
    for (const auto& area : {mp_open_meta, mp_open_clip})
        if (area)
            EmitClipPath(*area);
    return true;
}

}  // namespace vnx::PDF::EMF
