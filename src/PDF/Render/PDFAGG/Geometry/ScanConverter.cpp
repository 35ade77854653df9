/*
 * Turns polygons into rows of coverage spans with AGG's cell rasterizer. MoveTo, LineTo and
 * AddQuad clip the lines and collect them as cells; Rewind closes the last polygon, sorts the
 * cells and gives their bounds; NextRow then sweeps them from top to bottom. After sorting, the
 * next point starts a new shape with the same clip box and rule. The spans of a row lie in buffers
 * that the next sweep overwrites.
 */
#include "PDF/Render/PDFAGG/Geometry/ScanConverter.h"

#include <agg_rasterizer_cells_aa.h>
#include <agg_rasterizer_scanline_aa_nogamma.h>
#include <agg_rasterizer_sl_clip.h>

#include <cmath>
#include <vector>

#include "Common/Exception.h"

namespace vnx::PDF {
namespace {

constexpr unsigned e_max_cell_blocks = 8192, e_cells_per_block = 4096;

/// The library's cells, without its fault of drawing lines of 16384 pixels or more twice.
struct Cells : agg::rasterizer_cells_aa<agg::cell_aa> {
    Cells() : rasterizer_cells_aa(e_max_cell_blocks) {}

    // Hides the library's function of the same name; the clipper is a template over the cells'
    // type and so calls this one.
    void line(int x1, int y1, int x2, int y2) {
        // The difference of two ints may not fit an int, hence the wider type.
        if (std::abs(int64_t{x2} - x1) < 16384 * agg::poly_subpixel_scale) [[likely]] {
            rasterizer_cells_aa::line(x1, y1, x2, y2);
        } else {
            // Halving before adding cannot overflow. The middle may be off by a subpixel, as 3 and
            // 5 give 3, but both halves meet in it, so the outline stays joined.
            const int x = x1 / 2 + x2 / 2, y = y1 / 2 + y2 / 2;
            line(x1, y1, x, y);
            line(x, y, x2, y2);
        }
    }
};

/// Keeps a coordinate where the clipper's products stay exact enough. False when it is not a finite number.
bool Tame(double& coordinate) {
    constexpr double e_far = 1e12;
    if (std::abs(coordinate) <= e_far) [[likely]]
        return true;
    const bool is_finite = std::isfinite(coordinate);
    coordinate = std::copysign(e_far, coordinate);
    return is_finite;
}

}  // namespace

struct ScanConverter::Impl {
    Cells cells;
    agg::rasterizer_sl_clip_dbl clipper;
    CommonRect clip_box;
    FillRule rule = e_non_zero;
    const CoverageTable* table = nullptr;

    // Closed means that a start point is set but no line is waiting for its closing one; open
    // means that lines were drawn since.
    enum { e_no_point, e_closed, e_open } status = e_no_point;
    double start_x = 0, start_y = 0;

    int next_y = 0, end_y = 0;
    std::vector<CoverSpan> spans;
    std::vector<uint8_t> covers;

    // A full pixel has an area of 2 * 256 * 256 = 131072, which the shift by 9 turns into 256; a
    // half gives 128. Under the even-odd rule the value folds back every 512: a winding of 2 gives
    // 0, and one and a half gives 384, so 128. The full 256 is held to 255 last, after the folding
    // that needs it.
    uint8_t CoverageOf(int area) const {
        int cover = std::abs(area >> (2 * agg::poly_subpixel_shift + 1 - 8));
        if (rule == e_even_odd) {
            cover &= 511;
            cover = cover > 256 ? 512 - cover : cover;
        }
        cover = std::min(cover, 255);
        return table ? (*table)[cover] : cover;
    }

    size_t SweepRow(int y);
};

/// Fills `spans` from the sorted cells of a row and returns their number.
size_t ScanConverter::Impl::SweepRow(int y) {
    // A short solid run is cheaper as a part of its neighbours than as a span of its own.
    constexpr int e_shortest_solid_run = 8;
    constexpr int e_area_per_cover = 2 * agg::poly_subpixel_scale;

    const agg::cell_aa* const* cell = cells.scanline_cells(y);
    const agg::cell_aa* const* const end = cell + cells.scanline_num_cells(y);
    CoverSpan* const first = spans.data();
    CoverSpan* span = first;  // the one after the last
    uint8_t* next_cover = covers.data();

    const auto add_pixels = [&](int x, int count, uint8_t cover) {
        // A span can grow only if it has covers of its own and ends right at x. Covers are written
        // one after the other, so those of a growing span stay together.
        if (span == first || !span[-1].covers || span[-1].x + span[-1].length != x)
            *span++ = {x, 0, next_cover, 0};
        span[-1].length += count;
        for (int i = 0; i < count; ++i)
            *next_cover++ = cover;
    };

    // The winding adds up the covers of the cells passed so far, and holds for all pixels up to
    // the next cell.
    for (int winding = 0; cell != end;) {
        int x = (*cell)->x, area = 0;
        // Several lines may cross one pixel, each with a cell of its own, and they count together.
        for (; cell != end && (*cell)->x == x; ++cell) {
            area += (*cell)->area;
            winding += (*cell)->cover;
        }
        // Without an area the pixel is covered evenly, so x stays and the pixel joins the run that
        // follows.
        if (area != 0) {
            if (const uint8_t cover = CoverageOf(winding * e_area_per_cover - area))
                add_pixels(x, 1, cover);
            ++x;
        }

        const int length = cell == end ? 0 : (*cell)->x - x;
        const uint8_t cover = length > 0 ? CoverageOf(winding * e_area_per_cover) : 0;
        if (cover != 0 && length < e_shortest_solid_run)
            add_pixels(x, length, cover);
        else if (cover != 0)
            *span++ = {x, length, nullptr, cover};
    }
    return span - first;
}

ScanConverter::ScanConverter() : mp_impl(std::make_unique<Impl>()) { Reset({}); }
ScanConverter::~ScanConverter() = default;

void ScanConverter::Reset(const CommonRect& clip_box, FillRule rule) {
    Impl& s = *mp_impl;
    s.cells.reset();
    s.clipper.clip_box(clip_box.x1, clip_box.y1, clip_box.x2, clip_box.y2);
    s.clip_box = clip_box;
    s.rule = rule;
    s.status = Impl::e_no_point;
    s.next_y = s.end_y = 0;
}

const CommonRect& ScanConverter::GetClipBox() const { return mp_impl->clip_box; }
void ScanConverter::SetCoverageTable(const CoverageTable* table) { mp_impl->table = table; }
const CoverageTable* ScanConverter::GetCoverageTable() const { return mp_impl->table; }

void ScanConverter::MoveTo(double x, double y) {
    Impl& s = *mp_impl;
    // Sorted cells take no more lines. The box is copied because Reset writes to the member that
    // it would otherwise refer to.
    if (s.cells.sorted())
        Reset(CommonRect(s.clip_box), s.rule);
    ClosePolygon();
    s.status = Tame(x) && Tame(y) ? Impl::e_closed : Impl::e_no_point;
    // The start is kept after Tame, so that the closing line ends exactly where the polygon began.
    if (s.status == Impl::e_closed)
        s.clipper.move_to(s.start_x = x, s.start_y = y);
}

void ScanConverter::LineTo(double x, double y) {
    Impl& s = *mp_impl;
    if (s.status == Impl::e_no_point) {
        MoveTo(x, y);
    } else if (Tame(x) && Tame(y)) {
        // A point that is not finite is left out, and the next good one is joined to the point
        // before it.
        s.clipper.line_to(s.cells, x, y);
        s.status = Impl::e_open;
    }
}

void ScanConverter::ClosePolygon() {
    Impl& s = *mp_impl;
    if (s.status == Impl::e_open) {
        s.clipper.line_to(s.cells, s.start_x, s.start_y);
        s.status = Impl::e_closed;
    }
}

void ScanConverter::AddQuad(const Quad& quad) {
    MoveTo(quad[0], quad[1]);
    for (int i = 2; i < 8; i += 2)
        LineTo(quad[i], quad[i + 1]);
    ClosePolygon();
}

PixelBox ScanConverter::Rewind() {
    Impl& s = *mp_impl;
    // This must come before the sorting: an open outline would leave a winding that does not
    // return to zero at the right.
    ClosePolygon();
    s.status = Impl::e_no_point;
    s.next_y = s.end_y = 0;
    // AGG silently drops cells once its blocks are full, so a full count means that part of the
    // shape may be lost.
    VNX_CHECK(s.cells.total_cells() < e_max_cell_blocks * e_cells_per_block, "The path is too complex to draw");
    s.cells.sort_cells();
    if (s.cells.total_cells() == 0)
        return {};

    const PixelBox box{s.cells.min_x(), s.cells.min_y(), s.cells.max_x() + 1, s.cells.max_y() + 1};
    s.next_y = box.y1;
    s.end_y = box.y2;
    // A row has at most one span and one cover for each pixel. The buffers only grow, so later
    // shapes reuse them.
    if (const size_t room = box.Width() + 2; s.covers.size() < room) {
        s.covers.resize(room);
        s.spans.resize(room);
    }
    return box;
}

bool ScanConverter::NextRow(CoverRow& row) {
    Impl& s = *mp_impl;
    // Rows whose cells cancel out to no coverage are skipped, so the row numbers may jump.
    while (s.next_y < s.end_y) {
        row.y = s.next_y++;
        row.spans = {s.spans.data(), s.SweepRow(row.y)};
        if (!row.spans.empty())
            return true;
    }
    return false;
}

}  // namespace vnx::PDF
