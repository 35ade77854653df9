#include "PDF/Render/PDFAGG/Shadings/MeshPainter.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <memory>

#include "Common/PlaneGeometry.h"
#include "PDF/Image/Levels/ImageThreads.h"
#include "PDF/Render/PDFAGG/Shadings/MeshLayer.h"
#include "PDF/Render/PDFAGG/Shadings/SeamlessCoverage.h"
#include "PDF/Render/PDFAGG/Shadings/ShadingColorTable.h"
#include "PDF/Shading/GouraudMesh.h"

namespace vnx::PDF {

namespace {

using Shd::GouraudMesh;

// All in pixels.
constexpr double e_patch_tolerance = 2;
constexpr double e_max_widening = 0.75;
constexpr double e_smallest_widened_mesh = 0.45, e_fully_widened_mesh = 3.5;
constexpr double e_shortest_widened_edge = 0.1;

/// Steps of a /Function from one end of its parameter's range to the other.
constexpr int e_function_steps = 4096;

/// The layer holds one band of rows at a time. Each band looks through all meshes, so there are few.
constexpr int e_max_bands = 24;
constexpr int e_min_band_area = 32 * 1024;

Shd::GouraudMeshes GetMeshes(const Shading& shading, const Common::Matrix2D& matrix, const CommonRect& clip) {
    if (shading.GetType() < Shading::e_coons_shading)
        return {shading.GetGouraudMesh()};
    return shading.GetGouraudMeshes(matrix, clip, e_patch_tolerance, true);
}

PixelBox GetBox(const GouraudMesh& mesh, const Common::Matrix2D& matrix, const PixelBox& limit) {
    if (mesh.triangles.empty())
        return {};
    return RoundOut(Grown(TransformRect(BoundingBox(mesh.vertices), matrix), e_max_widening), limit);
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

/// The vertices of a mesh as the surface has them: positions in pixels, and source colours or entries of the table.
class PlacedVertices {
public:
    PlacedVertices(const GouraudMesh& mesh, const Common::Matrix2D& matrix, ShadingColors& colors)
        : m_color_size(mesh.is_parametric ? sizeof(float) : colors.GetPixelSize()),
          m_positions(mesh.vertices.size()),
          m_colors(mesh.vertices.size() * m_color_size + sizeof(SpanColor)) {
        uint8_t* color = m_colors.data();
        for (size_t i = 0; i < mesh.vertices.size(); ++i) {
            m_positions[i] = matrix.Mult(mesh.vertices[i]);
            if (mesh.is_parametric) {
                const float entry = mesh.GetColor(i)[0] * e_function_steps;
                std::memcpy(std::exchange(color, color + sizeof(entry)), &entry, sizeof(entry));
            } else {
                color = ShadingColors::Put(colors.OfVertex(mesh.GetColor(i)).data(), m_color_size, color);
            }
        }
        Widen(mesh);
    }

    Point GetPosition(size_t vertex) const { return m_positions[vertex]; }
    GouraudSpanGenerator::Corner GetCorner(size_t vertex) const {
        return {m_positions[vertex], &m_colors[vertex * m_color_size]};
    }

private:
    /// The outward normals of the outline's edges that meet in a vertex.
    struct Normals {
        Point arriving, leaving;
    };

    /// Patches that share a curve cut it into different chords. Moving their outlines out closes the gaps.
    void Widen(const GouraudMesh& mesh) {
        if (mesh.boundary.empty())
            return;
        const CommonRect box = BoundingBox(m_positions);
        const double excess = std::max(box.Width(), box.Height()) - e_smallest_widened_mesh;
        const double distance =
            e_max_widening * std::clamp(excess / (e_fully_widened_mesh - e_smallest_widened_mesh), 0.0, 1.0);

        std::vector<Normals> normals(m_positions.size());
        for (const Shd::MeshEdge& edge : mesh.boundary)
            normals[edge.from].leaving = normals[edge.to].arriving = GetOutwardNormal(edge);

        for (const Shd::MeshEdge& edge : mesh.boundary) {
            const auto [arriving, leaving] = normals[edge.from];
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

    size_t m_color_size;
    std::vector<Point> m_positions;
    std::vector<uint8_t> m_colors;
};

/// Paints the pixels whose centres lie in a triangle, and then smooths the sides that nothing has covered. The exact
/// coverage of each triangle would cost more than everything else: most are a few pixels large.
class MeshPainter {
public:
    /// The layer is a band of `area`. Positions are rounded from the area, so that the bands change no pixel.
    MeshPainter(const RenderContext& context, const PlacedVertices& vertices, size_t pixel_size,
                ShadingColorTable* table, const PixelBox& area, MeshLayer& layer)
        : m_context(context),
          m_vertices(vertices),
          m_layer(layer),
          m_band(layer.GetBox()),
          m_area(ToRect(area)),
          m_generator(pixel_size, table) {}

    void PaintPatch(const GouraudMesh& mesh) {
        for (const Shd::MeshTriangle& triangle : mesh.triangles)
            if (IsNearBand(triangle))
                PaintCenters(triangle);
        for (const Shd::MeshEdge& edge : mesh.boundary)
            if (IsNearBand({edge.from, edge.to, edge.to}))
                PaintFringe(edge);
        if (std::ranges::all_of(mesh.triangles, [this](const auto& triangle) { return IsSpeck(triangle); }))
            for (const Shd::MeshTriangle& triangle : mesh.triangles)
                PaintSpeck(triangle);
    }

    /// Of these, any side may lie on the outline.
    void PaintTriangles(const GouraudMesh& mesh) {
        std::vector<const Shd::MeshTriangle*> painted;
        for (const Shd::MeshTriangle& triangle : mesh.triangles)
            if (IsNearBand(triangle))
                PaintCenters(*painted.emplace_back(&triangle));
        for (const Shd::MeshTriangle* triangle : painted) {
            const auto [a, b, c] = *triangle;
            PaintFringe({a, b, c});
            PaintFringe({b, c, a});
            PaintFringe({c, a, b});
            if (IsSpeck(*triangle))
                PaintSpeck(*triangle);
        }
    }

private:
    bool IsNearBand(const Shd::MeshTriangle& triangle) const {
        const auto y = [&](int i) { return m_vertices.GetPosition(triangle[i]).y; };
        return std::max({y(0), y(1), y(2)}) >= m_band.y1 - 1.0 && std::min({y(0), y(1), y(2)}) <= m_band.y2 + 1.0;
    }

    std::pair<int, int> WithinBand(std::pair<int, int> rows) const {
        return {std::max(rows.first, m_band.y1), std::min(rows.second, m_band.y2)};
    }

    /// False if it has no area.
    bool SelectTriangle(const Shd::MeshTriangle& triangle) {
        const auto corner = [&](int i) { return m_vertices.GetCorner(triangle[i]); };
        return m_generator.SetTriangle(corner(0), corner(1), corner(2));
    }

    /// The pixels whose centres lie in the triangle or on its sides.
    void PaintCenters(const Shd::MeshTriangle& triangle) {
        Point top = m_vertices.GetPosition(triangle[0]), middle = m_vertices.GetPosition(triangle[1]),
              bottom = m_vertices.GetPosition(triangle[2]);
        const auto order = [](Point& upper, Point& lower) {
            if (lower.y < upper.y)
                std::swap(upper, lower);
        };
        order(top, middle);
        order(middle, bottom);
        order(top, middle);
        const auto [first_row, end_row] = WithinBand(FindCenters(top.y, bottom.y, m_area.y1, m_area.y2));
        if (first_row >= end_row || m_context.IsCancelled() || !SelectTriangle(triangle))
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
        Point from = m_vertices.GetPosition(edge.from), to = m_vertices.GetPosition(edge.to);
        CommonRect area = m_area;
        const bool is_flat = std::abs(to.x - from.x) > std::abs(to.y - from.y);
        if (is_flat) {
            from = Transposed(from);
            to = Transposed(to);
            area = {area.y1, area.x1, area.y2, area.x2};
        }
        const Side side(from, to);
        const auto centers = FindCenters(std::min(from.y, to.y), std::max(from.y, to.y), area.y1, area.y2);
        const auto [first, end] = is_flat ? centers : WithinBand(centers);
        for (int along = first; along < end && !m_context.IsCancelled(); ++along) {
            const double crossing = side.XAt(along + 0.5);
            if (!(crossing >= area.x1 && crossing < area.x2))
                continue;
            const int across = static_cast<int>(std::floor(crossing));
            const int x = is_flat ? along : across, y = is_flat ? across : along;
            if (!m_band.Contains(x, y) || m_layer.IsCovered(x, y))
                continue;
            const int cover = e_seamless_coverage[ToByte(0.5 - std::abs(crossing - across - 0.5))];
            if (cover > 0 && SelectTriangle({edge.from, edge.to, edge.opposite}))
                m_layer.PaintPixel(x, y, cover, m_generator);
        }
    }

    /// A triangle between the centre lines: it has neither a centre nor a fringe.
    bool IsSpeck(const Shd::MeshTriangle& triangle) const {
        const auto crosses_line = [&](int i, int j) {
            const Point from = m_vertices.GetPosition(triangle[i]), to = m_vertices.GetPosition(triangle[j]);
            const bool is_flat = std::abs(to.x - from.x) > std::abs(to.y - from.y);
            const auto [first, end] =
                is_flat ? FindCenters(std::min(from.x, to.x), std::max(from.x, to.x), m_area.x1, m_area.x2)
                        : FindCenters(std::min(from.y, to.y), std::max(from.y, to.y), m_area.y1, m_area.y2);
            return first < end;
        };
        return !crosses_line(0, 1) && !crosses_line(1, 2) && !crosses_line(2, 0);
    }

    void PaintSpeck(const Shd::MeshTriangle& triangle) {
        const Point a = m_vertices.GetPosition(triangle[0]), b = m_vertices.GetPosition(triangle[1]),
                    c = m_vertices.GetPosition(triangle[2]);
        const Point middle = 1 / 3.0 * (a + b + c);
        if (!(middle.x >= m_band.x1 && middle.x < m_band.x2 && middle.y >= m_band.y1 && middle.y < m_band.y2))
            return;
        const int x = static_cast<int>(std::floor(middle.x)), y = static_cast<int>(std::floor(middle.y));
        const int cover = ToByte(std::abs(Cross(b - a, c - a)) / 2);
        if (cover > 0 && !m_layer.IsCovered(x, y) && SelectTriangle(triangle))
            m_layer.PaintPixel(x, y, cover, m_generator);
    }

    const RenderContext& m_context;
    const PlacedVertices& m_vertices;
    MeshLayer& m_layer;
    PixelBox m_band;
    CommonRect m_area;
    GouraudSpanGenerator m_generator;
};

/// A mesh on its way through the bands.
struct PendingMesh {
    const GouraudMesh& mesh;
    PixelBox box;
    std::unique_ptr<PlacedVertices> vertices;  ///< from the first band that it touches to the last
};

/// Prepares the meshes that the rows need, and lets go of those that end above.
void PlaceVertices(std::span<PendingMesh> meshes, int first_row, int end_row, const Common::Matrix2D& matrix,
                   ShadingColors& colors) {
    for (auto& [mesh, box, vertices] : meshes) {
        if (box.y2 <= first_row)
            vertices.reset();
        else if (!vertices && box.y1 < end_row)
            vertices = std::make_unique<PlacedVertices>(mesh, matrix, colors);
    }
}

void PaintBand(std::span<const PendingMesh> meshes, const RenderContext& context, const ShadingColors& colors,
               ShadingColorTable* table, const PixelBox& area, MeshLayer& layer) {
    const PixelBox& band = layer.GetBox();
    const bool are_patches = colors.GetShading().GetType() >= Shading::e_coons_shading;
    for (const auto& [mesh, box, vertices] : meshes) {
        if (box.y2 <= band.y1 || box.y1 >= band.y2 || context.IsCancelled())
            continue;
        MeshPainter painter(context, *vertices, colors.GetPixelSize(), table, area, layer);
        if (are_patches)
            painter.PaintPatch(mesh);
        else
            painter.PaintTriangles(mesh);
    }
}

}  // namespace

void PaintMeshes(Surface& surface, ShadingColors& colors, const Common::Matrix2D& matrix) {
    const PixelBox clip = surface.GetClip().GetPixelBox();
    const Shd::GouraudMeshes meshes = GetMeshes(colors.GetShading(), matrix, ToRect(clip));
    const bool has_background = colors.GetOutside() != SpanColor{};
    PixelBox area = has_background ? clip : PixelBox{};
    std::vector<PendingMesh> pending;
    for (const auto& mesh : meshes) {
        if (const PixelBox box = GetBox(*mesh, matrix, clip); !box.IsEmpty()) {
            pending.push_back({*mesh, box, nullptr});
            area = area.Union(box);
            surface.GetContext().Spend(box.Area(), RenderContext::e_copied_pixels);
        }
        surface.GetContext().Spend(mesh->triangles.size(), RenderContext::e_triangles);
    }
    if (area.IsEmpty())
        return;

    std::optional<ShadingColorTable> table;
    if (!meshes.empty() && meshes.front()->is_parametric)
        table.emplace(colors, e_function_steps);
    const int band_height =
        std::min(std::max(area.Height() / e_max_bands, e_min_band_area / area.Width()) + 1, area.Height());

    // Bands are painted side by side, but for those that look up their colours in one table.
    std::vector<MeshLayer> layers;
    for (int i = table ? 1 : PlanImageThreads(0); i > 0; --i)
        layers.emplace_back(static_cast<size_t>(area.Width()) * band_height, colors.GetPixelSize());
    for (int y = area.y1; y < area.y2 && !surface.GetContext().IsCancelled();) {
        const int first_row = y;
        int count = 0;
        for (; count < std::ssize(layers) && y < area.y2; ++count) {
            layers[count].Reset({area.x1, y, area.x2, y + std::min(band_height, area.y2 - y)});
            y = layers[count].GetBox().y2;
            if (has_background)
                layers[count].Fill(colors.GetOutside());
        }
        PlaceVertices(pending, first_row, y, matrix, colors);
        std::atomic<int> next = 0;
        RunOnImageThreads(count, [&] {
            PaintBand(pending, surface.GetContext(), colors, table ? &*table : nullptr, area, layers[next++]);
        });
        for (int i = 0; i < count; ++i)
            layers[i].PaintOnto(surface);
    }
}

}  // namespace vnx::PDF
