#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "Common/CommonRect.h"
#include "Common/Matrix2D.h"
#include "Common/Point.h"

/// Points as vectors.
namespace vnx {

constexpr Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
constexpr Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
constexpr Point operator*(double factor, Point p) { return {factor * p.x, factor * p.y}; }

constexpr double Dot(Point a, Point b) { return a.x * b.x + a.y * b.y; }
constexpr double Cross(Point a, Point b) { return a.x * b.y - a.y * b.x; }
constexpr double SquaredLength(Point p) { return Dot(p, p); }
inline double Length(Point p) { return std::sqrt(SquaredLength(p)); }
constexpr Point Midpoint(Point a, Point b) { return 0.5 * (a + b); }
/// Of length 1, or 0 for a vector without length.
inline Point Normalized(Point p) {
    const double length = Length(p);
    return length > 0 ? Point{p.x / length, p.y / length} : Point{};
}

/// From `p` to the line through `a` and `b`, or to `a` if the two coincide.
constexpr double SquaredDistanceToLine(Point p, Point a, Point b) {
    const double cross = Cross(b - a, p - a), squared_length = SquaredLength(b - a);
    return squared_length > 0 ? cross * cross / squared_length : SquaredLength(p - a);
}

/// Of one point at least.
constexpr CommonRect BoundingBox(std::span<const Point> points) {
    CommonRect box(points[0].x, points[0].y, points[0].x, points[0].y);
    for (const Point& p : points)
        box = {std::min(box.x1, p.x), std::min(box.y1, p.y), std::max(box.x2, p.x), std::max(box.y2, p.y)};
    return box;
}

template <size_t count>
constexpr std::array<Point, count> Transformed(std::array<Point, count> points, const Common::Matrix2D& matrix) {
    for (Point& p : points)
        p = matrix.Mult(p);
    return points;
}

/// The length of what a unit along the x axis becomes.
inline double XScale(const Common::Matrix2D& m) { return std::hypot(m.m_a, m.m_b); }
inline double YScale(const Common::Matrix2D& m) { return std::hypot(m.m_c, m.m_d); }

}  // namespace vnx
