#pragma once

#include "Common/Matrix2D.h"
#include "Common/Point.h"

namespace vnx::DLA {

/// Whether upright rectangles stay upright.
bool KeepsRectangles(const Common::Matrix2D& matrix);

/// The shortest way between the lines from `a1` to `a2` and from `b1` to `b2`.
double SegmentDistance(Point a1, Point a2, Point b1, Point b2);

}  // namespace vnx::DLA
