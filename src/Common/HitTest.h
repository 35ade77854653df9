#pragma once

#include <span>

#include "Common/Point.h"

namespace vnx::Common {

/// The distance from (x, y) to the outline of the ellipse with the semi-axes a and b around the origin.
/// For a circle the outputs stay as they are. When the search fails, `iterations` is -1 and the result 1000.
double DistancePointEllipse(double x, double y, double a, double b, double tolerance, int max_iterations,
                            int& iterations, double& nearest_x, double& nearest_y);

/// By the even-odd rule.
bool PointInPolygon(std::span<const Point> vertices, double x, double y);

}  // namespace vnx::Common
