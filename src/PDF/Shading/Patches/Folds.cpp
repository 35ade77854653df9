/*
 * Tests whether a patch folds over itself and puts its cells into an order for painting. IsFolded
 * samples curves of both directions and looks for crossing segments. ResolveFolds works in rounds:
 * it picks the cells worth splitting, walks them in bands of linked v ranges, marks the pairs that
 * overlap both on the page and in v, and splits the marked ones. The quarters go to the end of the
 * grid's list, where the next round starts.
 */
#include "PDF/Shading/Patches/Folds.h"

#include <algorithm>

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
            // The first sample falls on curve[0], so its segment has no length and is left out; a
            // curve yields at most 7.
            if (SquaredLength(sample - previous) > e_shortest_segment * e_shortest_segment)
                segments[segment_count++] = {previous, sample, i};
            previous = sample;
        }
    }
    const CommonRect box = BoundingBox(samples);
    return AnySegmentsCross(std::span(segments).first(segment_count), box.Width() >= box.Height());
}

/// Two of its sides are shorter than `size`, or it is thinner than that.
bool IsSmall(const CellQuad& pixels, double size) {
    int short_sides = 0, longest = 0;
    double lengths[4];
    for (int i = 0; i < 4; ++i) {
        lengths[i] = SquaredLength(pixels[(i + 1) % 4] - pixels[i]);
        short_sides += lengths[i] < size * size;
        if (lengths[i] > lengths[longest])
            longest = i;
    }
    const auto is_near_longest = [&](int corner) {
        return SquaredDistanceToLine(pixels[corner % 4], pixels[longest], pixels[(longest + 1) % 4]) <= size * size;
    };
    // The second test catches slivers with one short side or none: both corners off the longest
    // side lie within `size` of its line.
    return short_sides >= 2 || (is_near_longest(longest + 2) && is_near_longest(longest + 3));
}

std::pair<double, double> Project(const CellQuad& quad, Point axis) {
    return std::minmax({Dot(quad[0], axis), Dot(quad[1], axis), Dot(quad[2], axis), Dot(quad[3], axis)});
}

/// Whether the two lie apart, or only touch, across one of the sides of `a`.
bool HasSeparatingSide(const CellQuad& a, const CellQuad& b) {
    for (int i = 0; i < 4; ++i) {
        const Point side = a[(i + 1) % 4] - a[i], axis = {side.y, -side.x};
        const auto [min_a, max_a] = Project(a, axis);
        const auto [min_b, max_b] = Project(b, axis);
        // Spans 0 to 10 and 9.9 to 20 give a band of 0.4; as 10.3 is not below 10, they only
        // touch.
        const double band = (std::max(max_a, max_b) - std::min(min_a, min_b)) * e_touching_band;
        const bool overlap = min_b + band < max_a && min_a + band < max_b;
        // Without this a narrow span near the end of a wide one would count as apart: for 99 to
        // 99.5 within 0 to 100 the band is 2, and 101 is not below 100.
        const bool one_holds_other = (min_a > min_b && max_b > max_a) || (min_b > min_a && max_a > max_b);
        if (!overlap && !one_holds_other)
            return true;
    }
    return false;
}

/// A cell that shows and is worth splitting.
struct Candidate {
    uint32_t cell;
    double v_start, v_end;
    bool is_in_conflict = false;
};

/// By ascending v.
std::vector<Candidate> FindCandidates(const PatchGrid& grid, size_t first, const MeshRequest& request) {
    const std::vector<PatchCell>& cells = grid.GetCells();
    std::vector<Candidate> candidates;
    for (uint32_t i = first; i < cells.size(); ++i) {
        const CellQuad pixels = Transformed(grid.GetQuad(cells[i]), request.matrix);
        if (request.Shows(BoundingBox(pixels)) && !IsSmall(pixels, request.tolerance))
            candidates.push_back({i, grid.GetCorner(cells[i], 0).v, grid.GetCorner(cells[i], 2).v});
    }
    std::ranges::stable_sort(candidates, {}, &Candidate::v_start);
    return candidates;
}

/// The first candidates, up to one that lies wholly after all those before it.
std::span<Candidate> GetFirstBand(std::span<Candidate> candidates) {
    // Needs candidates sorted by v_start, and at least one. For v ranges 0 to 0.5, 0.25 to 0.5 and
    // 0.5 to 1 the band holds two, as 0.5 is not below 0.5; cells of different bands cannot
    // overlap in v.
    size_t count = 1;
    for (double v_end = candidates[0].v_end; count < candidates.size() && candidates[count].v_start < v_end; ++count)
        v_end = std::max(v_end, candidates[count].v_end);
    return candidates.first(count);
}

/// Two cells are in conflict if they overlap both on the page and in v: neither lies on top everywhere.
void MarkConflicts(const PatchGrid& grid, std::span<Candidate> band, int64_t& work_left) {
    std::vector<CellQuad> quads;
    quads.reserve(band.size());
    for (const Candidate& candidate : band)
        quads.push_back(grid.GetQuad(grid.GetCells()[candidate.cell]));

    QuadGridIndex(quads).ForEachPair(work_left, [&](uint32_t i, uint32_t j) {
        Candidate &a = band[i], &b = band[j];
        if (!(a.is_in_conflict && b.is_in_conflict) && a.v_start < b.v_end && b.v_start < a.v_end &&
            !HasSeparatingSide(quads[i], quads[j]) && !HasSeparatingSide(quads[j], quads[i]))
            a.is_in_conflict = b.is_in_conflict = true;
    });
}

}  // namespace

bool IsFolded(const ShadingPatch& patch) { return DoCurvesCross(patch, true) || DoCurvesCross(patch, false); }

void ResolveFolds(PatchGrid& grid, const MeshRequest& request, int64_t& work_left) {
    // Each round looks at the cells that the round before has made.
    for (size_t first = 0; first < grid.GetCells().size() && work_left > 0;) {
        std::vector<Candidate> candidates = FindCandidates(grid, first, request);
        for (std::span rest(candidates); !rest.empty();) {
            const std::span<Candidate> band = GetFirstBand(rest);
            MarkConflicts(grid, band, work_left);
            rest = rest.subspan(band.size());
        }
        // Taken before the splitting, so that it points at the first new quarter. The candidates'
        // indices hold meanwhile, as a split cell is only flagged. Without a split, `first` equals
        // the size and the loop ends.
        first = grid.GetCells().size();
        for (const Candidate& candidate : candidates)
            if (candidate.is_in_conflict)
                grid.SplitCell(candidate.cell);
    }
    // Removal shifts the indices, so it waits until no candidate is left to look up. The sort by
    // v, then u, gives the order of painting.
    grid.DropSplitCells();
    grid.SortCells();
}

}  // namespace vnx::PDF::Shd
