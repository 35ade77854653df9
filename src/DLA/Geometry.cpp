#include "DLA/Geometry.h"

#include <algorithm>
#include <cmath>

#include "Common/PlaneGeometry.h"

namespace vnx::DLA {
namespace {

double GetDistance(Point p, Point start, Point end) {
    const Point along = end - start;
    const double length = SquaredLength(along);
    const double position = length > 0 ? std::clamp(Dot(p - start, along) / length, 0.0, 1.0) : 0;
    return Length(p - (start + position * along));
}

/// Whether each line has its ends on different sides of the other. Lines that only touch don't count.
bool DoCross(Point a1, Point a2, Point b1, Point b2) {
    const Point a = a2 - a1, b = b2 - b1;
    return Cross(a, b1 - a1) * Cross(a, b2 - a1) < 0 && Cross(b, a1 - b1) * Cross(b, a2 - b1) < 0;
}

}  // namespace

bool IsMostlyInside(const CommonRect& box, const CommonRect& other) {
    return BoxesTouch(box, other) && 2 * GetArea(Intersection(box, other)) >= GetArea(box);
}

double SegmentDistance(Point a1, Point a2, Point b1, Point b2) {
    if (DoCross(a1, a2, b1, b2))
        return 0;
    return std::min(
        {GetDistance(a1, b1, b2), GetDistance(a2, b1, b2), GetDistance(b1, a1, a2), GetDistance(b2, a1, a2)});
}

}  // namespace vnx::DLA
