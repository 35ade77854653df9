#include "PDF/Writer/Arcs.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Common/Matrix2D.h"

namespace vnx::PDF {

using Common::Matrix2D;
using std::numbers::pi;

namespace {

constexpr double e_least_sweep = 1e-10;

/// Counter-clockwise.
Matrix2D Turn(double radians) { return Matrix2D::RotationMatrix(-radians); }

/// A part of the unit circle, mapped.
BezierArc MakeArc(const Matrix2D& mapping, double start, double sweep) {
    constexpr double tolerance = 0.01;  // a quarter turn and this little more is still one curve
    const double quarter = std::copysign(pi / 2, sweep);
    BezierArc arc;
    for (bool is_last = false; !is_last && arc.count < arc.points.size();) {
        is_last = std::abs(sweep) <= pi / 2 + tolerance;
        const double step = is_last ? sweep : quarter;

        // The curve that lies evenly about the x axis, turned into its place.
        const double x0 = std::cos(step / 2), y0 = std::sin(step / 2);
        const double tx = (1 - x0) * 4 / 3, ty = y0 - tx * x0 / y0;
        const Matrix2D placed = mapping * Turn(start + step / 2);
        if (arc.count == 0)
            arc.points[arc.count++] = placed.Mult(Point{x0, -y0});
        arc.points[arc.count++] = placed.Mult(Point{x0 + tx, -ty});
        arc.points[arc.count++] = placed.Mult(Point{x0 + tx, ty});
        arc.points[arc.count++] = placed.Mult(Point{x0, y0});

        start += step;
        sweep -= step;
    }
    return arc;
}

}  // namespace

BezierArc ArcToBezierPoints(double x, double y, double width, double height, double start, double extent) {
    const double sweep = std::clamp(extent, -360.0, 360.0) * (pi / 180);
    if (!(std::abs(sweep) >= e_least_sweep))
        return {};
    const Matrix2D ellipse(width / 2, 0, 0, height / 2, x + width / 2, y + height / 2);
    return MakeArc(ellipse, std::fmod(start * (pi / 180), 2 * pi), sweep);
}

BezierArc SvgArcToBezier(Point from, double rx, double ry, double rotation, bool is_large_arc, bool sweep, Point to) {
    if (from.x == to.x && from.y == to.y)
        return {};
    const BezierArc line{{to}, 1};
    if (rx == 0 || ry == 0)
        return line;

    // Where the ellipse is the unit circle and the origin lies midway between the ends, the arc starts at `half`.
    Matrix2D ellipse = Turn(rotation) * Matrix2D(std::abs(rx), 0, 0, std::abs(ry), 0, 0);
    Point half = ellipse.Inverse().Mult(Point{(from.x - to.x) / 2, (from.y - to.y) / 2});
    const double reach = std::hypot(half.x, half.y);
    if (reach > 1) {
        ellipse.Scale(reach, reach);
        half = {half.x / reach, half.y / reach};
    }
    const double offset = (is_large_arc == sweep ? -1 : 1) * std::sqrt(std::max(1 / (reach * reach) - 1, 0.0));
    const Point centre{offset * half.y, -offset * half.x};

    const double start = std::atan2(half.y - centre.y, half.x - centre.x);
    double turn = std::atan2(-half.y - centre.y, -half.x - centre.x) - start;
    if (sweep ? turn < 0 : turn > 0)
        turn += sweep ? 2 * pi : -2 * pi;
    if (!(std::abs(turn) >= e_least_sweep))
        return line;

    ellipse.Translate((from.x + to.x) / 2, (from.y + to.y) / 2);
    BezierArc arc = MakeArc(ellipse * Matrix2D(1, 0, 0, 1, centre.x, centre.y), start, turn);
    arc.points[0] = from;
    arc.points[arc.count - 1] = to;
    return arc;
}

}  // namespace vnx::PDF
