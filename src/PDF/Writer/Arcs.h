#pragma once

#include <array>
#include <span>

#include "Common/Export.h"
#include "Common/Point.h"

namespace vnx::PDF {

/// An arc as cubic curves of about a quarter turn each. A line leads to its first point; three more make each curve.
struct BezierArc {
    std::span<const Point> GetCurves() const { return std::span(points).first(count).subspan(count > 0); }

    std::array<Point, 13> points;
    size_t count = 0;  ///< 0: there is nothing to draw; 1: only the line
};

/// A part of the ellipse in a rectangle. Degrees count counter-clockwise; more than a full turn is one.
VNX_API BezierArc ArcToBezierPoints(double x, double y, double width, double height, double start, double extent);

/// The arc between two points, as SVG describes it; `rotation` is in radians. Radii that are too small to reach grow,
/// and one of 0 gives a straight line.
VNX_API BezierArc SvgArcToBezier(Point from, double rx, double ry, double rotation, bool is_large_arc, bool sweep,
                                 Point to);

}  // namespace vnx::PDF
