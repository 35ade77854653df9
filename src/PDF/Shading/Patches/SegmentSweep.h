#pragma once

#include <span>

#include "Common/Point.h"

namespace vnx::PDF::Shd {

/// A piece of a numbered polyline.
struct CrossSegment {
    Point from, to;
    int curve;
};

/// Whether pieces of two different polylines cross well inside both. Meant for some dozen segments, which it reorders
/// in themselves. It sweeps along x or y and compares only segments that start at neighbouring heights, so it may miss
/// a crossing.
bool AnySegmentsCross(std::span<CrossSegment> segments, bool along_x);

}  // namespace vnx::PDF::Shd
