#pragma once

#include "Common/Boxes.h"
#include "Common/Point.h"

namespace vnx::DLA {

inline double GetArea(const CommonRect& box) { return box.Width() * box.Height(); }

/// Whether half of the box lies in the other. One without an area only has to touch it.
bool IsMostlyInside(const CommonRect& box, const CommonRect& other);

/// The shortest way between the lines from `a1` to `a2` and from `b1` to `b2`.
double SegmentDistance(Point a1, Point a2, Point b1, Point b2);

}  // namespace vnx::DLA
