/*
 * Takes the vertices of a mesh to pixels once, with their colours, and files its triangles by
 * band, so that a band can skip those that lie elsewhere. The constructor does it all, and its
 * order matters: the bands are found from positions that widening may have moved. The mesh is held
 * by reference and must outlive the object, since its triangles are still read from it during
 * painting.
 */
#include "PDF/Render/PDFAGG/Shadings/PlacedMesh.h"

#include <cstring>
#include <numeric>
#include <utility>

#include "Common/PlaneGeometry.h"
#include "PDF/Render/PDFAGG/Shadings/ShadingColors.h"

namespace vnx::PDF {

namespace {

// In pixels.
constexpr double e_smallest_widened_mesh = 0.45, e_fully_widened_mesh = 3.5;
constexpr double e_shortest_widened_edge = 0.1;

/// So many are looked through for each band as quickly as they are sorted.
constexpr size_t e_few_triangles = 64;
/// Of large triangles, which most bands have in common, lists would only take memory.
constexpr size_t e_most_lists = 2;

}  // namespace

PlacedMesh::PlacedMesh(const Shd::GouraudMesh& mesh, const Common::Matrix2D& matrix, ShadingColors& colors,
                       const RowBands& bands)
    : m_mesh(mesh),
      m_color_size(mesh.is_parametric ? sizeof(float) : colors.GetPixelSize()),
      m_positions(mesh.vertices.size()),
      m_colors(mesh.vertices.size() * m_color_size + sizeof(SpanColor)) {
    uint8_t* color = m_colors.data();
    for (size_t i = 0; i < mesh.vertices.size(); ++i) {
        m_positions[i] = matrix.Mult(mesh.vertices[i]);
        if (mesh.is_parametric) {
            // A parameter becomes a place in the table of 4096 steps: 0.25 gives 1024.
            const float entry = mesh.GetColor(i)[0] * e_function_steps;
            std::memcpy(std::exchange(color, color + sizeof(entry)), &entry, sizeof(entry));
        } else {
            color = ShadingColors::Put(colors.OfVertex(mesh.GetColor(i)).data(), m_color_size, color);
        }
    }
    if (!mesh.boundary.empty())
        Widen();
    SortIntoBands(bands);
}

/// Patches that share a curve cut it into different chords. Moving their outlines out closes the gaps.
void PlacedMesh::Widen() {
    const CommonRect box = BoundingBox(m_positions);
    const double excess = std::max(box.Width(), box.Height()) - e_smallest_widened_mesh;
    // The shift grows with the longer side of the box, so that tiny meshes don't swell: none up to
    // 0.45 pixels, all of 0.75 from 3.5 on, and about 0.38 at 2 pixels (1.55 / 3.05 of it).
    const double distance =
        e_max_widening * std::clamp(excess / (e_fully_widened_mesh - e_smallest_widened_mesh), 0.0, 1.0);

    struct Arrival {
        uint32_t vertex;
        Point normal;
    };
    std::vector<Point> leaving;
    std::vector<Arrival> arrivals;
    // All normals are taken before the first vertex moves, so none depends on the order of the
    // edges.
    for (const Shd::MeshEdge& edge : m_mesh.boundary)
        arrivals.push_back({edge.to, leaving.emplace_back(GetOutwardNormal(edge))});
    std::ranges::sort(arrivals, {}, &Arrival::vertex);

    for (size_t i = 0; i < leaving.size(); ++i) {
        const uint32_t vertex = m_mesh.boundary[i].from;
        const auto arrival = std::ranges::lower_bound(arrivals, vertex, {}, &Arrival::vertex);
        if (arrival == arrivals.end() || arrival->vertex != vertex)
            continue;
        // Two unit normals add up to the bisector of the corner. A vertex stays where an edge is
        // too short to have a normal, or where the two cancel out and there is no length to divide
        // by.
        const Point direction = arrival->normal + leaving[i];
        if (arrival->normal != Point{} && leaving[i] != Point{} && direction != Point{})
            m_positions[vertex] = m_positions[vertex] + distance / Length(direction) * direction;
    }
    // These follow the ends of their side, or they would leave the line between them.
    for (const auto& [vertex, side] : m_mesh.middles)
        m_positions[vertex] = Midpoint(m_positions[side[0]], m_positions[side[1]]);
}

Point PlacedMesh::GetOutwardNormal(const Shd::MeshEdge& edge) const {
    const Point along = m_positions[edge.to] - m_positions[edge.from];
    const double length = Length(along);
    if (!(length > e_shortest_widened_edge))
        return {};
    // The third corner tells where the inside is, so neither winding nor a mirroring matrix
    // matters.
    const bool is_inside_left = Cross(along, m_positions[edge.opposite] - m_positions[edge.from]) > 0;
    return (is_inside_left ? 1 : -1) / length * Point{along.y, -along.x};
}

void PlacedMesh::SortIntoBands(const RowBands& bands) {
    const std::vector<Shd::MeshTriangle>& triangles = m_mesh.triangles;
    const auto find_bands = [&](const Shd::MeshTriangle& triangle) {
        const auto y = [&](int i) { return m_positions[triangle[i]].y; };
        return std::pair(bands.Find(std::min({y(0), y(1), y(2)}) - 1), bands.Find(std::max({y(0), y(1), y(2)}) + 1));
    };
    if (triangles.size() > e_few_triangles) {
        m_starts.resize(bands.count + 1);
        // Counts are kept one place further on, so that summing turns them into starts: 2, 0 and 3
        // triangles give 0, 2, 2, 5.
        for (const Shd::MeshTriangle& triangle : triangles)
            for (auto [band, last] = find_bands(triangle); band <= last; ++band)
                ++m_starts[band + 1];
        std::partial_sum(m_starts.begin(), m_starts.end(), m_starts.begin());
        if (m_starts.back() > e_most_lists * triangles.size())
            m_starts.clear();
    }
    m_order.resize(m_starts.empty() ? triangles.size() : m_starts.back());
    if (m_starts.empty())
        return std::iota(m_order.begin(), m_order.end(), 0);

    std::vector<uint32_t> next(m_starts);
    // Going through the mesh in order keeps that order within each band, which decides what lies
    // on top.
    for (size_t i = 0; i < triangles.size(); ++i)
        for (auto [band, last] = find_bands(triangles[i]); band <= last; ++band)
            m_order[next[band]++] = i;
}

}  // namespace vnx::PDF
