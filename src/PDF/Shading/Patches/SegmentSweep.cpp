/*
 * Looks for a crossing between different polylines by a sweep over the sorted ends of their
 * segments. MakeEvents first turns and orients the segments in place, then AnySegmentsCross keeps
 * those that have started in a list by height and hands neighbours to SegmentsIntersect. The first
 * crossing found ends the sweep.
 */
#include "PDF/Shading/Patches/SegmentSweep.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "Common/PlaneGeometry.h"

namespace vnx::PDF::Shd {

namespace {

/// Segments with a smaller cross product count as parallel.
constexpr double e_min_determinant = 0.001;
/// A crossing within this share of either end doesn't count.
constexpr double e_end_margin = 0.01;

// Points into the caller's span, so the segments must stay where they are while events are in use.
struct SweepEvent {
    Point position;
    const CrossSegment* segment;
    bool is_start;
};

bool IsLeftOf(Point a, Point b) { return std::tie(a.x, a.y) < std::tie(b.x, b.y); }

bool SegmentsIntersect(const CrossSegment& a, const CrossSegment& b) {
    const Point along_a = a.to - a.from, along_b = b.to - b.from, offset = a.from - b.from;
    // Solves for the share of each segment at which the two lines meet. For (0,0)-(4,4) and
    // (0,4)-(4,0) the determinant is -32 and both cross products are -16, so both shares are 0.5
    // and the segments cross. The determinant also shrinks with the lengths, so very short pieces
    // count as parallel too.
    const double determinant = Cross(along_a, along_b);
    if (a.curve == b.curve || std::abs(determinant) <= e_min_determinant)
        return false;
    const auto is_inside = [](double t) { return t > e_end_margin && t < 1 - e_end_margin; };
    return is_inside(Cross(along_b, offset) / determinant) && is_inside(Cross(along_a, offset) / determinant);
}

std::vector<SweepEvent> MakeEvents(std::span<CrossSegment> segments, bool along_x) {
    std::vector<SweepEvent> events;
    events.reserve(2 * segments.size());
    for (CrossSegment& segment : segments) {
        // A quarter turn makes a sweep along y into one along x. It keeps crossings as they are,
        // but the caller's segments stay turned.
        if (!along_x)
            for (Point* end : {&segment.from, &segment.to})
                *end = {end->y, -end->x};
        // Must come before the events are made, so that a start never lies to the right of its
        // end.
        if (IsLeftOf(segment.to, segment.from))
            std::swap(segment.from, segment.to);
        events.push_back({segment.from, &segment, true});
        events.push_back({segment.to, &segment, false});
    }
    std::ranges::sort(events, IsLeftOf, &SweepEvent::position);
    return events;
}

}  // namespace

bool AnySegmentsCross(std::span<CrossSegment> segments, bool along_x) {
    std::vector<const CrossSegment*> started;  // by the height of their start; the first of each height
    started.reserve(segments.size());
    const auto height = [](const CrossSegment* segment) { return segment->from.y; };

    for (const SweepEvent& event : MakeEvents(segments, along_x)) {
        const CrossSegment& segment = *event.segment;
        auto entry = std::ranges::lower_bound(started, height(&segment), {}, height);
        // A segment that starts at a height already listed isn't added. It is still compared with
        // the neighbours at its own start, but later the listed one stands for that height.
        if (entry == started.end() || height(*entry) != height(&segment))
            entry = started.insert(entry, &segment);

        const CrossSegment* below = entry != started.begin() ? entry[-1] : nullptr;
        const CrossSegment* above = entry + 1 != started.end() ? entry[1] : nullptr;
        // A start brings a new segment next to its neighbours; an end compares the two on either
        // side of it with each other.
        if (event.is_start
                ? (below && SegmentsIntersect(segment, *below)) || (above && SegmentsIntersect(segment, *above))
                : below && above && SegmentsIntersect(*below, *above))
            return true;
    }
    return false;
}

}  // namespace vnx::PDF::Shd
