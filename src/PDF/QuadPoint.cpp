#include "PDF/QuadPoint.h"

#include <algorithm>
#include <cmath>

namespace vnx::PDF {
namespace {

using Common::Matrix2D;

/// From the coordinates of a line of text to those of the page.
Matrix2D MakeAxes(Point along, Point across) {
    const bool is_upright =
        std::max({std::abs(along.x - 1), std::abs(along.y), std::abs(across.x), std::abs(across.y - 1)}) < 0.0001;
    return is_upright ? Matrix2D() : Matrix2D(along.x, along.y, across.x, across.y, 0, 0);
}

/// As wide as the bottom edge and as high as the right one.
CommonRect GetExtent(const QuadPoint& quad) {
    return CommonRect(quad.p1.x, quad.p2.y, quad.p2.x, quad.p3.y).Normalized();
}

}  // namespace

bool CanUnionQuadAligned(const QuadPoint& a, const QuadPoint& b, Point along, Point across, double gap,
                         double edge_tolerance) {
    const Matrix2D to_frame = MakeAxes(along, across).Inverse();
    const CommonRect first = GetExtent(a.Mapped(to_frame));
    const CommonRect second = GetExtent(b.Mapped(to_frame));
    return second.x1 - first.x2 <= gap && first.x1 - second.x2 <= gap &&
           std::abs(first.y1 - second.y1) <= edge_tolerance && std::abs(first.y2 - second.y2) <= edge_tolerance;
}

void UnionQuadAligned(QuadPoint& quad, std::span<const QuadPoint> others, Point along, Point across) {
    const Matrix2D frame = MakeAxes(along, across);
    const Matrix2D to_frame = frame.Inverse();
    const Point start = to_frame.Mult(quad.p1);
    CommonRect box(start.x, start.y, start.x, start.y);
    const auto include = [&](const QuadPoint& each) {
        const QuadPoint mapped = each.Mapped(to_frame);
        for (const Point& point : {mapped.p1, mapped.p2, mapped.p3, mapped.p4})
            box.ExtendToPoint(point.x, point.y);
    };
    include(quad);
    std::ranges::for_each(others, include);
    quad = QuadPoint(box).Mapped(frame);
}

}  // namespace vnx::PDF
