#include "PDF/Render/PDFAGG/Shadings/MeshPainter.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <ranges>

#include "Common/PlaneGeometry.h"
#include "PDF/Render/PDFAGG/Shadings/MeshLayer.h"
#include "PDF/Render/PDFAGG/Shadings/PlacedMesh.h"
#include "PDF/Render/PDFAGG/Shadings/SeamlessCoverage.h"
#include "PDF/Render/PDFAGG/Shadings/ShadingColorTable.h"
#include "PDF/Utility/Threads.h"

namespace vnx::PDF {

namespace {

using Shd::GouraudMesh;

/// In pixels.
constexpr double e_patch_tolerance = 2;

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

/// Paints the pixels whose centres lie in the triangles of a mesh, and then smooths the sides that nothing has covered.
/// The exact coverage of each triangle would cost more than everything else: most are a few pixels large.
class MeshPainter {
public:
    /// The layer is a band of `area`. Positions are rounded from the area, so that the bands change no pixel.
    MeshPainter(const RenderContext& context, const GouraudMesh& mesh, const PlacedMesh& placed, size_t pixel_size,
                ShadingColorTable* table, const PixelBox& area, MeshLayer& layer)
        : m_context(context),
          m_mesh(mesh),
          m_placed(placed),
          m_layer(layer),
          m_band(layer.GetBox()),
          m_area(ToRect(area)),
          m_generator(pixel_size, table) {}

    /// Covered pixels stay as they are, so what lies on top comes first.
    void PaintCenters(int band) {
        for (const Shd::MeshTriangle& triangle : m_placed.GetTriangles(band) | std::views::reverse)
            PaintTriangle(triangle);
    }

    /// Of a patch, only the outline has such sides. After the centres of all meshes, what lies on top comes last.
    void PaintSides(int band) {
        if (m_mesh.boundary.empty())
            return PaintSidesOfTriangles(band);
        for (const Shd::MeshEdge& edge : m_mesh.boundary)
            if (IsNearBand({edge.from, edge.to, edge.to}))
                PaintFringe(edge);
        if (std::ranges::all_of(m_mesh.triangles, [this](const auto& triangle) { return IsSpeck(triangle); }))
            for (const Shd::MeshTriangle& triangle : m_mesh.triangles)
                PaintSpeck(triangle);
    }

private:
    bool IsNearBand(const Shd::MeshTriangle& triangle) const {
        const auto y = [&](int i) { return m_placed.GetPosition(triangle[i]).y; };
        return std::max({y(0), y(1), y(2)}) >= m_band.y1 - 1.0 && std::min({y(0), y(1), y(2)}) <= m_band.y2 + 1.0;
    }

    void PaintSidesOfTriangles(int band) {
        for (const Shd::MeshTriangle& triangle : m_placed.GetTriangles(band)) {
            if (!IsNearBand(triangle))
                continue;
            const auto [a, b, c] = triangle;
            PaintFringe({a, b, c});
            PaintFringe({b, c, a});
            PaintFringe({c, a, b});
            if (IsSpeck(triangle))
                PaintSpeck(triangle);
        }
    }

    std::pair<int, int> WithinBand(std::pair<int, int> rows) const {
        return {std::max(rows.first, m_band.y1), std::min(rows.second, m_band.y2)};
    }

    /// False if it has no area.
    bool SelectTriangle(const Shd::MeshTriangle& triangle) {
        const auto corner = [&](int i) { return m_placed.GetCorner(triangle[i]); };
        return m_generator.SetTriangle(corner(0), corner(1), corner(2));
    }

    /// The pixels whose centres lie in the triangle or on its sides, but for those that are covered.
    void PaintTriangle(const Shd::MeshTriangle& triangle) {
        Point top = m_placed.GetPosition(triangle[0]), middle = m_placed.GetPosition(triangle[1]),
              bottom = m_placed.GetPosition(triangle[2]);
        const auto order = [](Point& upper, Point& lower) {
            if (lower.y < upper.y)
                std::swap(upper, lower);
        };
        order(top, middle);
        order(middle, bottom);
        order(top, middle);
        const auto [first_row, end_row] = WithinBand(FindCenters(top.y, bottom.y, m_area.y1, m_area.y2));
        const auto [left, right] = std::minmax({top.x, middle.x, bottom.x});
        const auto [first_column, end_column] = FindCenters(left, right, m_area.x1, m_area.x2);
        if (first_row >= end_row || first_column >= end_column || m_context.IsCancelled() ||
            m_layer.IsCovered({first_column, first_row, end_column, end_row}))
            return;

        bool is_selected = false;
        const Side whole(top, bottom), upper(top, middle), lower(middle, bottom);
        for (int y = first_row; y < end_row; ++y) {
            const double center = std::min(std::max(y + 0.5, top.y), bottom.y);
            const double a = whole.XAt(center), b = (center < middle.y ? upper : lower).XAt(center);
            const auto [first, end] = FindCenters(std::min(a, b), std::max(a, b), m_area.x1, m_area.x2);
            for (int x = first, run_end; (x = m_layer.FindBare(x, end, y)) < end; x = run_end) {
                if (!is_selected && !(is_selected = SelectTriangle(triangle)))
                    return;
                run_end = m_layer.FindCovered(x, end, y);
                m_layer.PaintRun(x, y, run_end - x, m_generator);
            }
        }
    }

    /// In each row, or in each column if it is flat, the edge cuts a piece off one pixel. If that is not painted yet,
    /// its centre lies outside, and so the triangle has the smaller piece.
    void PaintFringe(const Shd::MeshEdge& edge) {
        Point from = m_placed.GetPosition(edge.from), to = m_placed.GetPosition(edge.to);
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
            const Point from = m_placed.GetPosition(triangle[i]), to = m_placed.GetPosition(triangle[j]);
            const bool is_flat = std::abs(to.x - from.x) > std::abs(to.y - from.y);
            const auto [first, end] =
                is_flat ? FindCenters(std::min(from.x, to.x), std::max(from.x, to.x), m_area.x1, m_area.x2)
                        : FindCenters(std::min(from.y, to.y), std::max(from.y, to.y), m_area.y1, m_area.y2);
            return first < end;
        };
        return !crosses_line(0, 1) && !crosses_line(1, 2) && !crosses_line(2, 0);
    }

    void PaintSpeck(const Shd::MeshTriangle& triangle) {
        const Point a = m_placed.GetPosition(triangle[0]), b = m_placed.GetPosition(triangle[1]),
                    c = m_placed.GetPosition(triangle[2]);
        const Point middle = 1 / 3.0 * (a + b + c);
        if (!(middle.x >= m_band.x1 && middle.x < m_band.x2 && middle.y >= m_band.y1 && middle.y < m_band.y2))
            return;
        const int x = static_cast<int>(std::floor(middle.x)), y = static_cast<int>(std::floor(middle.y));
        const int cover = ToByte(std::abs(Cross(b - a, c - a)) / 2);
        if (cover > 0 && !m_layer.IsCovered(x, y) && SelectTriangle(triangle))
            m_layer.PaintPixel(x, y, cover, m_generator);
    }

    const RenderContext& m_context;
    const GouraudMesh& m_mesh;
    const PlacedMesh& m_placed;
    MeshLayer& m_layer;
    PixelBox m_band;
    CommonRect m_area;
    GouraudSpanGenerator m_generator;
};

/// A mesh on its way through the bands.
struct PendingMesh {
    const GouraudMesh& mesh;
    PixelBox box;
    std::unique_ptr<PlacedMesh> placed;  ///< from the first band that it touches to the last
};

/// Prepares the meshes that the rows need, and lets go of those that end above.
void PlaceMeshes(std::span<PendingMesh> meshes, int first_row, int end_row, const Common::Matrix2D& matrix,
                 const ShadingColors& colors, const RowBands& bands) {
    std::vector<PendingMesh*> starting;
    for (PendingMesh& pending : meshes) {
        if (pending.box.y2 <= first_row)
            pending.placed.reset();
        else if (!pending.placed && pending.box.y1 < end_row)
            starting.push_back(&pending);
    }
    std::atomic<size_t> next = 0;
    RunOnThreads(std::min<int>(PlanThreads(0), std::ssize(starting)), [&] {
        ShadingColors own_colors = colors;
        for (size_t i; (i = next++) < starting.size();)
            starting[i]->placed = std::make_unique<PlacedMesh>(starting[i]->mesh, matrix, own_colors, bands);
    });
}

void PaintBand(std::span<const PendingMesh> meshes, const RenderContext& context, const ShadingColors& colors,
               ShadingColorTable* table, const PixelBox& area, int band, MeshLayer& layer) {
    const auto paint = [&](const PendingMesh& pending, void (MeshPainter::*step)(int)) {
        if (pending.box.y2 <= layer.GetBox().y1 || pending.box.y1 >= layer.GetBox().y2 || context.IsCancelled())
            return;
        MeshPainter painter(context, pending.mesh, *pending.placed, colors.GetPixelSize(), table, area, layer);
        (painter.*step)(band);
    };
    for (const PendingMesh& pending : meshes | std::views::reverse)
        paint(pending, &MeshPainter::PaintCenters);
    if (colors.GetOutside() != SpanColor{})
        layer.FillBare(colors.GetOutside());
    else
        for (const PendingMesh& pending : meshes)
            paint(pending, &MeshPainter::PaintSides);
}

}  // namespace

void PaintMeshes(Surface& surface, ShadingColors& colors, const Common::Matrix2D& matrix) {
    const PixelBox clip = surface.GetClip().GetPixelBox();
    const Shd::GouraudMeshes meshes = GetMeshes(colors.GetShading(), matrix, ToRect(clip));
    PixelBox area = colors.GetOutside() != SpanColor{} ? clip : PixelBox{};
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
    const RowBands bands{area.y1, band_height, (area.Height() + band_height - 1) / band_height};

    // Bands are painted side by side, but for those that look up their colours in one table.
    std::vector<MeshLayer> layers;
    for (int i = table ? 1 : std::min(PlanThreads(0), bands.count); i > 0; --i)
        layers.emplace_back(static_cast<size_t>(area.Width()) * band_height, colors.GetPixelSize());
    for (int first = 0; first < bands.count && !surface.GetContext().IsCancelled(); first += std::ssize(layers)) {
        const int count = std::min<int>(std::ssize(layers), bands.count - first);
        const int first_row = area.y1 + first * band_height;
        PlaceMeshes(pending, first_row, std::min(first_row + count * band_height, area.y2), matrix, colors, bands);
        std::atomic<int> next = 0;
        RunOnThreads(count, [&] {
            for (int i; (i = next++) < count;) {
                const int y = first_row + i * band_height;
                layers[i].Reset({area.x1, y, area.x2, std::min(y + band_height, area.y2)});
                PaintBand(pending, surface.GetContext(), colors, table ? &*table : nullptr, area, first + i, layers[i]);
            }
        });
        for (int i = 0; i < count; ++i)
            layers[i].PaintOnto(surface);
    }
}

}  // namespace vnx::PDF
