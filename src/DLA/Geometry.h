#pragma once

#include "Common/CommonRect.h"
#include "Common/Matrix2D.h"
#include "Common/Point.h"

namespace vnx::DLA {

/// Whether upright rectangles stay upright.
bool KeepsRectangles(const Common::Matrix2D& matrix);

/// The shortest way between the lines from `a1` to `a2` and from `b1` to `b2`.
double SegmentDistance(Point a1, Point a2, Point b1, Point b2);

/// Widens a normalised box so that it covers a line, if that begins or ends in it or within 0.1 of it.
bool ExtendRectBySegment(CommonRect& box, Point start, Point end);

}  // namespace vnx::DLA
