#include "PDF/Render/PDFAGG/Shadings/MeshPainter.h"

#include <algorithm>

#include "Common/PlaneGeometry.h"
#include "PDF/Render/PDFAGG/Shadings/MeshLayer.h"
#include "PDF/Render/PDFAGG/Shadings/SeamlessCoverage.h"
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

/// A side of a triangle, as x by y.
struct Side {
    Side(Point from, Point to) : start(from), slope(to.y != from.y ? (to.x - from.x) / (to.y - from.y) : 0) {}

    double XAt(double y) const { return start.x + (y - start.y) * slope; }

    Point start;
    double slope;
};

Point Transposed(Point p) { return {p.y, p.x}; }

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

/// Paints the pixels whose centres lie in a triangle, and then smooths the sides that nothing has covered. The exact
/// coverage of each triangle would cost more than everything else: most are a few pixels large.
class MeshPainter {
public:
    MeshPainter(const RenderContext& context, ShadingColors& colors, const Common::Matrix2D& matrix, MeshLayer& layer)
        : m_context(context),
          m_colors(colors),
          m_matrix(matrix),
          m_layer(layer),
          m_area(ToRect(layer.GetBox())),
          m_generator(colors.GetPixelSize()) {}

    void Paint(const GouraudMesh& mesh) {
        PlaceVertices(mesh);
        Widen(mesh);
        for (const Shd::MeshTriangle& triangle : mesh.triangles)
            PaintCenters(triangle);

        for (const Shd::MeshEdge& edge : mesh.boundary)
            PaintFringe(edge);
        if (m_colors.GetShading().GetType() < Shading::e_coons_shading)  // any side may lie on the outline
            for (const auto [a, b, c] : mesh.triangles)
                for (const Shd::MeshEdge& edge : {
                         Shd::MeshEdge{a, b, c},
                         {b, c, a},
                         {c, a, b}
                })
                    PaintFringe(edge);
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
        if (mesh.boundary.empty())
            return;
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

    /// False if it has no area.
    bool SelectTriangle(const Shd::MeshTriangle& triangle) {
        const auto corner = [&](int i) -> GouraudSpanGenerator::Corner {
            return {m_positions[triangle[i]], &m_vertex_colors[triangle[i] * m_colors.GetPixelSize()]};
        };
        return m_generator.SetTriangle(corner(0), corner(1), corner(2));
    }

    /// The pixels whose centres lie in the triangle or on its sides.
    void PaintCenters(const Shd::MeshTriangle& triangle) {
        Point top = m_positions[triangle[0]], middle = m_positions[triangle[1]], bottom = m_positions[triangle[2]];
        const auto order = [](Point& upper, Point& lower) {
            if (lower.y < upper.y)
                std::swap(upper, lower);
        };
        order(top, middle);
        order(middle, bottom);
        order(top, middle);
        const auto [first_row, end_row] = FindCenters(top.y, bottom.y, m_area.y1, m_area.y2);
        if (first_row >= end_row || m_context.IsAborted() || !SelectTriangle(triangle))
            return;

        const Side whole(top, bottom), upper(top, middle), lower(middle, bottom);
        for (int y = first_row; y < end_row; ++y) {
            const double center = std::min(std::max(y + 0.5, top.y), bottom.y);
            const double a = whole.XAt(center), b = (center < middle.y ? upper : lower).XAt(center);
            const auto [first, end] = FindCenters(std::min(a, b), std::max(a, b), m_area.x1, m_area.x2);
            if (first < end)
                m_layer.PaintRun(first, y, end - first, m_generator);
        }
    }

    /// In each row, or in each column if it is flat, the edge cuts a piece off one pixel. If that is not painted yet,
    /// its centre lies outside, and so the triangle has the smaller piece.
    void PaintFringe(const Shd::MeshEdge& edge) {
        Point from = m_positions[edge.from], to = m_positions[edge.to];
        CommonRect area = m_area;
        const bool is_flat = std::abs(to.x - from.x) > std::abs(to.y - from.y);
        if (is_flat) {
            from = Transposed(from);
            to = Transposed(to);
            area = {area.y1, area.x1, area.y2, area.x2};
        }
        const Side side(from, to);
        const auto [first, end] = FindCenters(std::min(from.y, to.y), std::max(from.y, to.y), area.y1, area.y2);
        for (int along = first; along < end && !m_context.IsAborted(); ++along) {
            const double crossing = side.XAt(along + 0.5);
            if (!(crossing >= area.x1 && crossing < area.x2))
                continue;
            const int across = static_cast<int>(std::floor(crossing));
            const int x = is_flat ? along : across, y = is_flat ? across : along;
            if (m_layer.IsCovered(x, y))
                continue;
            const int cover = e_seamless_coverage[ToByte(0.5 - std::abs(crossing - across - 0.5))];
            if (cover > 0 && SelectTriangle({edge.from, edge.to, edge.opposite}))
                m_layer.PaintPixel(x, y, cover, m_generator);
        }
    }

    const RenderContext& m_context;
    ShadingColors& m_colors;
    const Common::Matrix2D& m_matrix;
    MeshLayer& m_layer;
    CommonRect m_area;
    GouraudSpanGenerator m_generator;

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

    MeshPainter painter(surface.GetContext(), colors, matrix, layer);
    for (size_t i = 0; i < meshes.size() && !surface.GetContext().IsAborted(); ++i)
        painter.Paint(*meshes[i]);
    layer.PaintOnto(surface);
}

}  // namespace vnx::PDF
