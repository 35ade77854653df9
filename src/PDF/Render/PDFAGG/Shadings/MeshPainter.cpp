#include "PDF/Render/PDFAGG/Shadings/MeshPainter.h"

#include <algorithm>

#include "Common/PlaneGeometry.h"
#include "PDF/Render/PDFAGG/Shadings/GouraudSpanGenerator.h"
#include "PDF/Render/PDFAGG/Shadings/MeshLayer.h"
#include "PDF/Shading/GouraudMesh.h"

namespace vnx::PDF {

namespace {

using Shd::GouraudMesh;

// All in pixels.
constexpr double e_patch_tolerance = 2;
constexpr double e_max_widening = 0.75;
constexpr double e_smallest_widened_mesh = 0.45, e_fully_widened_mesh = 3.5;
constexpr double e_shortest_widened_edge = 0.1;

Shd::GouraudMeshes GetMeshes(const Shading& shading, const Common::Matrix2D& matrix, const CommonRect& clip) {
    if (shading.GetType() < Shading::e_coons_shading)
        return {shading.GetGouraudMesh()};
    return shading.GetGouraudMeshes(matrix, clip, e_patch_tolerance, true);
}

PixelBox GetBox(const Shd::GouraudMeshes& meshes, const Common::Matrix2D& matrix, const PixelBox& limit) {
    PixelBox box;
    for (const auto& mesh : meshes)
        if (!mesh->triangles.empty())
            box = box.Union(RoundOut(Grown(TransformRect(BoundingBox(mesh->vertices), matrix), e_max_widening), limit));
    return box;
}

double XAt(Point from, Point to, double y) { return from.x + (y - from.y) / (to.y - from.y) * (to.x - from.x); }

/// The first and the end of the pixels within the limits whose centres lie between `low` and `high`. It errs towards
/// more, so that rounding opens no hole between neighbours.
std::pair<int, int> FindCenters(double low, double high, double limit_low, double limit_high) {
    constexpr double e_slack = 1e-6;
    const auto count_from_limit = [=](double position) {
        const double offset = position + 0.5 - limit_low;
        return static_cast<int>(limit_low) +
               static_cast<int>(offset > 0 ? std::min(offset, limit_high - limit_low) : 0);
    };
    return {count_from_limit(low - e_slack), count_from_limit(high + e_slack)};
}

class MeshPainter {
public:
    MeshPainter(Surface& surface, ShadingColors& colors, const Common::Matrix2D& matrix, MeshLayer& layer)
        : m_surface(surface),
          m_colors(colors),
          m_matrix(matrix),
          m_layer(layer),
          m_area(ToRect(layer.GetBox())),
          m_generator(colors.GetPixelSize()) {}

    void Paint(const GouraudMesh& mesh) {
        PlaceVertices(mesh);
        if (mesh.boundary.empty()) {
            for (const Shd::MeshTriangle& triangle : mesh.triangles)
                if (SelectTriangle(triangle))
                    PaintCoverage();
            return;
        }
        // A patch has many tiny triangles, and only those on its outline need the costly coverage.
        Widen(mesh);
        for (const Shd::MeshEdge& edge : mesh.boundary)
            if (SelectTriangle({edge.from, edge.to, edge.opposite}))
                PaintCoverage();
        for (const Shd::MeshTriangle& triangle : mesh.triangles)
            if (SelectTriangle(triangle))
                PaintCenters();
    }

private:
    /// The outward normals of the outline's edges that meet in a vertex.
    struct Normals {
        Point arriving, leaving;
    };

    void PlaceVertices(const GouraudMesh& mesh) {
        m_positions.resize(mesh.vertices.size());
        m_vertex_colors.resize(mesh.vertices.size() * m_colors.GetPixelSize() + sizeof(SpanColor));
        uint8_t* color = m_vertex_colors.data();
        for (size_t i = 0; i < mesh.vertices.size(); ++i) {
            m_positions[i] = m_matrix.Mult(mesh.vertices[i]);
            color = ShadingColors::Put(m_colors.OfVertex(mesh.GetColor(i)).data(), m_colors.GetPixelSize(), color);
        }
    }

    /// Patches that share a curve cut it into different chords. Moving their outlines out closes the gaps.
    void Widen(const GouraudMesh& mesh) {
        const CommonRect box = BoundingBox(m_positions);
        const double excess = std::max(box.Width(), box.Height()) - e_smallest_widened_mesh;
        const double distance =
            e_max_widening * std::clamp(excess / (e_fully_widened_mesh - e_smallest_widened_mesh), 0.0, 1.0);

        m_normals.assign(m_positions.size(), {});
        for (const Shd::MeshEdge& edge : mesh.boundary)
            m_normals[edge.from].leaving = m_normals[edge.to].arriving = GetOutwardNormal(edge);

        for (const Shd::MeshEdge& edge : mesh.boundary) {
            const auto [arriving, leaving] = m_normals[edge.from];
            const Point direction = arriving + leaving;
            if (arriving != Point{} && leaving != Point{} && direction != Point{})
                m_positions[edge.from] = m_positions[edge.from] + distance / Length(direction) * direction;
        }
    }

    Point GetOutwardNormal(const Shd::MeshEdge& edge) const {
        const Point along = m_positions[edge.to] - m_positions[edge.from];
        const double length = Length(along);
        if (!(length > e_shortest_widened_edge))
            return {};
        const bool is_inside_left = Cross(along, m_positions[edge.opposite] - m_positions[edge.from]) > 0;
        return (is_inside_left ? 1 : -1) / length * Point{along.y, -along.x};
    }

    /// False if there is nothing to paint.
    bool SelectTriangle(const Shd::MeshTriangle& triangle) {
        const auto corner = [&](int i) -> GouraudSpanGenerator::Corner {
            return {m_positions[triangle[i]], &m_vertex_colors[triangle[i] * m_colors.GetPixelSize()]};
        };
        m_corners = {corner(0).position, corner(1).position, corner(2).position};
        return !m_surface.GetContext().IsAborted() && Touches(BoundingBox(m_corners), m_area) &&
               m_generator.SetTriangle(corner(0), corner(1), corner(2));
    }

    /// The pixels whose centres lie in the triangle or on its sides.
    void PaintCenters() {
        std::ranges::sort(m_corners, {}, &Point::y);
        const auto [top, middle, bottom] = m_corners;
        const auto [first_row, end_row] = FindCenters(top.y, bottom.y, m_area.y1, m_area.y2);
        for (int y = first_row; y < end_row; ++y) {
            const double center = std::clamp(y + 0.5, top.y, bottom.y);
            const bool is_upper = center < middle.y || middle.y == bottom.y;
            const double a = XAt(top, bottom, center),
                         b = is_upper ? XAt(top, middle, center) : XAt(middle, bottom, center);
            const auto [first, end] = FindCenters(std::min(a, b), std::max(a, b), m_area.x1, m_area.x2);
            m_layer.Paint(y, {first, end - first, nullptr, 255}, m_generator);
        }
    }

    void PaintCoverage() {
        ScanConverter& shape = m_surface.GetShape();
        shape.Reset(m_area);
        for (const Point& point : m_corners)
            shape.LineTo(point.x, point.y);
        shape.Rewind();
        for (CoverRow row; shape.NextRow(row);)
            for (const CoverSpan& span : row.spans)
                m_layer.Paint(row.y, span, m_generator);
    }

    Surface& m_surface;
    ShadingColors& m_colors;
    const Common::Matrix2D& m_matrix;
    MeshLayer& m_layer;
    CommonRect m_area;
    GouraudSpanGenerator m_generator;
    std::array<Point, 3> m_corners;

    // Of the mesh at hand.
    std::vector<Point> m_positions;
    std::vector<uint8_t> m_vertex_colors;
    std::vector<Normals> m_normals;
};

}  // namespace

void PaintMeshes(Surface& surface, ShadingColors& colors, const Common::Matrix2D& matrix) {
    const PixelBox clip = surface.GetClip().GetPixelBox();
    const Shd::GouraudMeshes meshes = GetMeshes(colors.GetShading(), matrix, ToRect(clip));
    const bool has_background = colors.GetOutside() != SpanColor{};
    MeshLayer layer(has_background ? clip : GetBox(meshes, matrix, clip), colors.GetPixelSize());
    if (layer.GetBox().IsEmpty())
        return;
    if (has_background)
        layer.Fill(colors.GetOutside());

    MeshPainter painter(surface, colors, matrix, layer);
    for (size_t i = 0; i < meshes.size() && !surface.GetContext().IsAborted(); ++i)
        painter.Paint(*meshes[i]);
    layer.PaintOnto(surface);
}

}  // namespace vnx::PDF
