#include "PDF/Shading/Patches/Folds.h"

#include <tuple>

#include "PDF/Shading/Patches/QuadGridIndex.h"
#include "PDF/Shading/Patches/SegmentSweep.h"

namespace vnx::PDF::Shd {

namespace {

constexpr double e_sample_parameters[] = {0, 0.15, 0.3, 0.45, 0.6, 0.75, 0.9, 1.0};
constexpr size_t e_samples_per_curve = std::size(e_sample_parameters);
constexpr double e_shortest_segment = 1e-6;
/// Cells only touch if they overlap by less than this share of their joint extent.
constexpr double e_touching_band = 1.0 / 50;

bool DoCurvesCross(const ShadingPatch& patch, bool is_along_u) {
    std::array<Point, e_samples_per_curve * e_samples_per_curve> samples;
    std::array<CrossSegment, samples.size()> segments;
    size_t sample_count = 0, segment_count = 0;
    for (int i = 0; i < int(e_samples_per_curve); ++i) {
        const double other = e_sample_parameters[i];
        const Curve curve = is_along_u ? patch.GetCurveAlongU(other) : patch.GetCurveAlongV(other);
        Point previous = curve[0];
        for (const double t : e_sample_parameters) {
            const Point sample = samples[sample_count++] = PointOn(curve, t);
            if (SquaredLength(sample - previous) > e_shortest_segment * e_shortest_segment)
                segments[segment_count++] = {previous, sample, i};
            previous = sample;
        }
    }
    const CommonRect box = BoundingBox(samples);
    return AnySegmentsCross(std::span(segments).first(segment_count), box.Width() >= box.Height());
}

/// Two of its sides are shorter than a pixel, or it is thinner than one.
bool IsSmall(const Quad& pixels) {
    int short_sides = 0, longest = 0;
    double lengths[4];
    for (int i = 0; i < 4; ++i) {
        lengths[i] = SquaredLength(pixels[(i + 1) % 4] - pixels[i]);
        short_sides += lengths[i] < 1;
        if (lengths[i] > lengths[longest])
            longest = i;
    }
    const auto is_near_longest = [&](int corner) {
        return SquaredDistanceToLine(pixels[corner % 4], pixels[longest], pixels[(longest + 1) % 4]) <= 1;
    };
    return short_sides >= 2 || (is_near_longest(longest + 2) && is_near_longest(longest + 3));
}

std::pair<double, double> Project(const Quad& quad, Point axis) {
    return std::minmax({Dot(quad[0], axis), Dot(quad[1], axis), Dot(quad[2], axis), Dot(quad[3], axis)});
}

/// Whether the two lie apart, or only touch, across one of the sides of `a`.
bool HasSeparatingSide(const Quad& a, const Quad& b) {
    for (int i = 0; i < 4; ++i) {
        const Point side = a[(i + 1) % 4] - a[i], axis = {side.y, -side.x};
        const auto [min_a, max_a] = Project(a, axis);
        const auto [min_b, max_b] = Project(b, axis);
        const double band = (std::max(max_a, max_b) - std::min(min_a, min_b)) * e_touching_band;
        const bool overlap = min_b + band < max_a && min_a + band < max_b;
        const bool one_holds_other = (min_a > min_b && max_b > max_a) || (min_b > min_a && max_a > max_b);
        if (!overlap && !one_holds_other)
            return true;
    }
    return false;
}

/// Whether it is right to paint the one after the other without splitting them.
bool AreCellsSeparated(const PatchGrid& grid, const PatchCell& earlier, const PatchCell& later) {
    const PatchVertex &end = grid.GetCorner(earlier, 2), &start = grid.GetCorner(later, 0);
    if (std::tie(start.v, start.u) > std::tie(end.v, end.u))
        return true;
    const Quad a = grid.GetQuad(earlier), b = grid.GetQuad(later);
    return HasSeparatingSide(a, b) || HasSeparatingSide(b, a);
}

/// Those of the cells from `first` on that are worth splitting and are in conflict with another such cell.
std::vector<uint32_t> FindConflicts(const PatchGrid& grid, size_t first, const MeshRequest& request,
                                    int64_t& work_left) {
    const std::vector<PatchCell>& cells = grid.GetCells();
    std::vector<uint32_t> active;
    std::vector<Quad> quads;
    for (uint32_t i = first; i < cells.size(); ++i) {
        const Quad quad = grid.GetQuad(cells[i]);
        if (grid.IsCellVisible(cells[i], request) && !IsSmall(Transformed(quad, request.matrix))) {
            active.push_back(i);
            quads.push_back(quad);
        }
    }

    std::vector<bool> is_in_conflict(cells.size() - first);
    QuadGridIndex(quads).ForEachPair(work_left, [&](uint32_t item, uint32_t other_item) {
        uint32_t earlier = active[item], later = active[other_item];
        if (grid.IsPaintedBefore(cells[later], cells[earlier]))
            std::swap(earlier, later);
        if (!AreCellsSeparated(grid, cells[earlier], cells[later]))
            is_in_conflict[earlier - first] = is_in_conflict[later - first] = true;
    });
    std::erase_if(active, [&](uint32_t cell) { return !is_in_conflict[cell - first]; });
    return active;
}

}  // namespace

bool IsFolded(const ShadingPatch& patch) { return DoCurvesCross(patch, true) || DoCurvesCross(patch, false); }

void ResolveFolds(PatchGrid& grid, const MeshRequest& request, int64_t& work_left) {
    // Each round looks at the cells that the round before has made.
    for (size_t first = 0; first < grid.GetCells().size() && work_left > 0;) {
        const std::vector<uint32_t> conflicts = FindConflicts(grid, first, request, work_left);
        first = grid.GetCells().size();
        for (const uint32_t cell : conflicts)
            grid.SplitCell(cell);
    }
    grid.DropSplitCells();
    grid.SortCells();
}

}  // namespace vnx::PDF::Shd
