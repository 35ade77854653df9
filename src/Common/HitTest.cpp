#include "Common/HitTest.h"

#include <cmath>
#include <optional>

namespace vnx::Common {
namespace {

/// For a point in the first quadrant, and a >= b.
std::optional<Point> NearestOnEllipse(Point point, double a, double b, double tolerance, int max_iterations,
                                      int& iterations) {
    iterations = 0;
    if (point.x == 0)
        return Point{0, b};
    if (point.y == 0) {
        if (a - b * b / a <= point.x)
            return Point{a, 0};
        const double x = a * a * point.x / (a * a - b * b);
        return Point{x, b * std::sqrt(std::abs(1 - (x / a) * (x / a)))};
    }
    // Newton's method, on the distance t along the outline's normal.
    for (double t = b * (point.y - b); iterations < max_iterations; ++iterations) {
        const double p = a * point.x / (a * a + t);
        const double q = b * point.y / (b * b + t);
        const double excess = p * p + q * q - 1;
        const double step = excess / (2 * (p * p / (a * a + t) + q * q / (b * b + t)));
        if (excess < tolerance || step < tolerance)
            return Point{a * p, b * q};
        t += step;
    }
    iterations = -1;
    return std::nullopt;
}

}  // namespace

double DistancePointEllipse(double x, double y, double a, double b, double tolerance, int max_iterations,
                            int& iterations, double& nearest_x, double& nearest_y) {
    if (std::abs(a - b) < tolerance)
        return std::abs(std::hypot(x, y) - a);
    if (a < b)
        return DistancePointEllipse(y, x, b, a, tolerance, max_iterations, iterations, nearest_y, nearest_x);

    const Point folded{std::abs(x) > tolerance ? std::abs(x) : 0, std::abs(y) > tolerance ? std::abs(y) : 0};
    const std::optional<Point> nearest = NearestOnEllipse(folded, a, b, tolerance, max_iterations, iterations);
    if (!nearest)
        return 1000;
    nearest_x = x < -tolerance ? -nearest->x : nearest->x;
    nearest_y = y < -tolerance ? -nearest->y : nearest->y;
    return std::hypot(nearest->x - folded.x, nearest->y - folded.y);
}

bool PointInPolygon(std::span<const Point> vertices, double x, double y) {
    bool is_inside = false;
    Point from = vertices.empty() ? Point{} : vertices.back();
    for (const Point& to : vertices) {
        if ((to.y > y) != (from.y > y) && x < (from.x - to.x) * (y - to.y) / (from.y - to.y) + to.x)
            is_inside = !is_inside;
        from = to;
    }
    return is_inside;
}

}  // namespace vnx::Common
