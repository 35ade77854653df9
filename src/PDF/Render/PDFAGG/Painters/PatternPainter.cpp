#include "PDF/Render/PDFAGG/Painters/PatternPainter.h"

#include <cmath>

#include "Common/Limits.h"
#include "Common/PlaneGeometry.h"
#include "PDF/Content/ElementQueries.h"
#include "PDF/Render/PDFAGG/Compositor/SpotPlateSet.h"
#include "PDF/Render/PDFAGG/Painters/ContentPainter.h"
#include "PDF/Render/PDFAGG/Painters/ShadingPainter.h"
#include "PDF/Render/PDFAGG/Painters/TileCache.h"
#include "PDF/Render/PDFAGG/Painters/TileSpanGenerator.h"
#include "PDF/Render/PDFAGG/Paths/PathHinter.h"

namespace vnx::PDF {
namespace {

/// In device pixels: a pattern that repeats more often is not painted.
constexpr double e_least_period = 0.01;
/// A few cells of at least so many pixels are drawn in place: that is sharper than a tile, and no more work.
constexpr double e_large_cell = 128 * 128;
constexpr double e_few_cells = 4;

/// The cells of one axis, by their index, whose extent reaches into an interval.
struct CellRange {
    double first, count;

    static CellRange Touching(double from, double to, double cell_from, double cell_to, double step) {
        constexpr double e_noise = 1e-9;
        const double first = std::floor((from - cell_to) / step + e_noise) + 1;
        return {first, std::max(0.0, std::ceil((to - cell_from) / step - e_noise) - first)};
    }
};

/// How one axis of pattern space lies in a tile.
struct TileAxis {
    int size;
    double scale, offset;

    /// One period, which begins with a cell, is stretched to a whole number of pixels, so that it repeats without a
    /// seam.
    static TileAxis Repeating(double period, double step, double cell_start, bool is_flipped) {
        const int size = std::max(1, static_cast<int>(std::ceil(period - 1e-6)));
        const double scale = (is_flipped ? -size : size) / step;
        return {size, scale, -scale * cell_start};
    }
    /// The pixels of the surface as they are, where it shows less than one period.
    static TileAxis Fixed(int surface_start, int surface_end, double scale, double offset) {
        return {surface_end - surface_start, scale, offset - surface_start};
    }
};

/// One shape being filled with a tiling pattern.
class TilingFill {
public:
    TilingFill(Surface& surface, const GState& state, GState::Side side, const Common::Matrix2D& mtx)
        : m_surface(surface),
          m_context(surface.GetContext()),
          m_state(state),
          m_side(side),
          m_paint(state.GetPaint(side)),
          m_mtx(mtx),
          m_cell(m_paint.pattern.GetBBox().Normalized()),
          m_x_step(std::abs(m_paint.pattern.GetXStep())),
          m_y_step(std::abs(m_paint.pattern.GetYStep())),
          m_x_period(m_x_step * XScale(mtx)),
          m_y_period(m_y_step * YScale(mtx)) {}

    void Fill() {
        const PixelBox area = m_surface.GetShape().Rewind().Intersection(m_surface.GetClip().GetPixelBox());
        if (area.IsEmpty() || !IsInvertible(m_mtx) || !HasArea(m_cell) || !(m_x_period > 0 && m_y_period > 0))
            return;

        const bool repeats_x = m_x_period <= m_context.page_box.Width();
        const bool repeats_y = m_y_period <= m_context.page_box.Height();
        const bool is_upright = m_mtx.m_b == 0 && m_mtx.m_c == 0;
        const bool can_tile = is_upright ? repeats_x || repeats_y : repeats_x && repeats_y;
        const auto [columns, rows] = FindCells(area, m_mtx);
        if (!can_tile || (columns.count * rows.count <= e_few_cells && m_x_period * m_y_period >= e_large_cell))
            FillWithCells(area);
        else if (m_x_period >= e_least_period && m_y_period >= e_least_period)
            FillWithTile(area, repeats_x, repeats_y);
    }

private:
    int GetComponents() const { return m_surface.GetPixFmt().GetBuffer().components; }

    std::pair<CellRange, CellRange> FindCells(const PixelBox& box, const Common::Matrix2D& mtx) const {
        const CommonRect r = TransformRect(ToRect(box), mtx.Inverse());
        return {CellRange::Touching(r.x1, r.x2, m_cell.x1, m_cell.x2, m_x_step),
                CellRange::Touching(r.y1, r.y2, m_cell.y1, m_cell.y2, m_y_step)};
    }

    /// The part of an area that the cells reach: some writers place a picture as the one cell of a page-wide step.
    PixelBox FindCovered(const PixelBox& area) const {
        const auto [columns, rows] = FindCells(area, m_mtx);
        if (columns.count == 0 || rows.count == 0)
            return {};
        const double left = columns.first * m_x_step, bottom = rows.first * m_y_step;
        const CommonRect cells(m_cell.x1 + left, m_cell.y1 + bottom, m_cell.x2 + left + (columns.count - 1) * m_x_step,
                               m_cell.y2 + bottom + (rows.count - 1) * m_y_step);
        return RoundOut(Grown(TransformRect(cells, m_mtx), 1), area);
    }

    void FillWithCells(const PixelBox& shape) {
        const PixelBox area = FindCovered(shape);
        const Surface::ClipScope clip(m_surface);
        if (area.IsEmpty() || !m_surface.GetClip().IntersectRect(ToRect(area)))
            return;
        const TileCache::Key key = MakeKey(0, 0, m_mtx);
        std::shared_ptr<const PixelStore> cells = m_context.GetTiles().Find(key);
        if (!cells || !cells->View().box.Contains(area)) {
            const PixelBox drawn = cells ? GetLargerArea(area, cells->View().box) : area;
            cells = m_context.GetTiles().Add(key, DrawCells(drawn, m_mtx, m_surface.GetHinter()));
        }
        TileCopySpanGenerator generator(cells->View());
        m_surface.FillSpans(generator);
    }

    /// Many shapes may follow, each beside the last. As what is drawn grows in proportion, few of them need new cells.
    PixelBox GetLargerArea(const PixelBox& area, const PixelBox& previous) const {
        const PixelBox both = area.Union(previous);
        const int x = both.Width() / 2, y = both.Height() / 2;
        const PixelBox larger = PixelBox{both.x1 - x, both.y1 - y, both.x2 + x, both.y2 + y}.Intersection(
            m_surface.GetPixFmt().GetBuffer().box);
        return larger.Area() <= TileCache::e_max_pixels && m_context.HasRoomFor(larger) ? larger : area;
    }

    TileCache::Key MakeKey(int width, int height, const Common::Matrix2D& to_tile) const {
        TileCache::Key key{m_paint.pattern.GetSDFObj(), width, height, GetComponents(), to_tile};
        if (m_paint.pattern.GetType() == PatternColor::e_uncolored_tiling_pattern) {
            key.space = m_paint.color_space;
            key.color = m_paint.color;
        }
        return key;
    }

    void FillWithTile(const PixelBox& area, bool repeats_x, bool repeats_y) {
        const PixelBox& surface = m_surface.GetPixFmt().GetBuffer().box;
        const TileAxis x = repeats_x ? TileAxis::Repeating(m_x_period, m_x_step, m_cell.x1, m_mtx.m_a < 0)
                                     : TileAxis::Fixed(surface.x1, surface.x2, m_mtx.m_a, m_mtx.m_h);
        const TileAxis y = repeats_y ? TileAxis::Repeating(m_y_period, m_y_step, m_cell.y1, m_mtx.m_d < 0)
                                     : TileAxis::Fixed(surface.y1, surface.y2, m_mtx.m_d, m_mtx.m_v);
        const Common::Matrix2D to_tile(x.scale, 0, 0, y.scale, x.offset, y.offset);
        const TileCache::Key key = MakeKey(x.size, y.size, to_tile);
        std::shared_ptr<const PixelStore> tile = m_context.GetTiles().Find(key);
        if (!tile) {
            const auto hinter = std::make_unique<PathHinter>();
            tile = m_context.GetTiles().Add(key, DrawCells({0, 0, key.width, key.height}, to_tile, *hinter));
        }
        TileSpanGenerator generator(tile->View(), to_tile * m_mtx.Inverse(), area);
        m_surface.FillSpans(generator);
    }

    /// All cells that touch `box`, where `mtx` leads from pattern space to its pixels.
    PixelStore DrawCells(const PixelBox& box, const Common::Matrix2D& mtx, PathHinter& hinter) const {
        const auto [columns, rows] = FindCells(box, mtx);
        const double total_pattern_cells = columns.count * rows.count;
        VNX_CHECK(total_pattern_cells < Common::Limits::e_max_pattern_cells, "too many cells in pattern");
        VNX_CHECK(m_context.HasRoomFor(box), "A pattern is nested too deeply");

        PixelStore pixels(box, GetComponents());
        const auto surface = std::make_unique<Surface>(m_context, hinter, pixels.View(), mtx);
        surface->anti_aliasing = m_surface.anti_aliasing && (m_x_period > 0.5 || m_y_period > 0.5);
        surface->stroke_adjust = m_surface.stroke_adjust;
        SpotPlateSet plates(pixels.View());
        if (m_surface.GetPixFmt().GetPlates())
            surface->GetPixFmt().SetPlates(&plates);

        ContentPainter painter(*surface);
        for (int cell = 0; cell < total_pattern_cells && !m_context.IsCancelled(); ++cell) {
            const auto [row, column] = std::div(cell, static_cast<int>(columns.count));
            const Point offset{(columns.first + column) * m_x_step, (rows.first + row) * m_y_step};
            surface->SetDeviceMatrix(mtx * Common::Matrix2D(1, 0, 0, 1, offset.x, offset.y));
            const Surface::ClipScope clip(*surface);
            if (surface->ClipToContentBox(m_cell))
                painter.DrawNested(
                    [this](IElementReader& reader) { reader.PatternBegin(&m_state, m_side == GState::e_fill, true); });
            if (m_context.IsBudgetUsedUp())
                break;
        }
        plates.ApplyToBuffer(pixels.View());
        return pixels;
    }

    Surface& m_surface;
    RenderContext& m_context;
    const GState& m_state;
    const GState::Side m_side;
    const GState::Paint& m_paint;
    const Common::Matrix2D m_mtx;  // from pattern space to the device
    const CommonRect m_cell;
    const double m_x_step, m_y_step;
    const double m_x_period, m_y_period;  // the steps in device pixels
};

}  // namespace

void FillPattern(Surface& surface, const GState& state, GState::Side side) {
    const PatternColor& pattern = state.GetPaint(side).pattern;
    if (pattern.GetType() == PatternColor::e_null)
        return;
    const Common::Matrix2D base = surface.GetContext().reader->GetPatternBaseMatrix(&state, side == GState::e_fill);
    const Common::Matrix2D mtx = surface.GetDeviceMatrix() * base * pattern.GetMatrix();

    if (pattern.GetType() == PatternColor::e_shading)
        FillShading(surface, pattern.GetShading(),
                    {.matrix = mtx,
                     .paint_whole_clip = false,
                     .paint_background = true,
                     .overprint = IsOverprinting(state, side),
                     .overprint_mode = state.GetOverprintMode()});
    else
        TilingFill(surface, state, side, mtx).Fill();
}

}  // namespace vnx::PDF
