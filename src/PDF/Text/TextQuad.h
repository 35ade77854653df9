#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "Common/Boxes.h"
#include "Common/CommonRect.h"
#include "Common/Point.h"
#include "PDF/QuadPoint.h"

namespace vnx::PDF {

/// The outline of text at any angle. From the first corner, the second lies along the text and the fourth upwards.
using TextQuad = std::array<Point, 4>;

constexpr TextQuad BoxToQuad(const CommonRect& box) {
    const Point lower_left{box.x1, box.y1}, upper_right{box.x2, box.y2};
    return {
        lower_left, Point{box.x2, box.y1},
         upper_right, Point{box.x1, box.y2}
    };
}

/// The corners of a box under a matrix. Where that mirrors it, they keep the order of `BoxToQuad`; a box whose corners
/// are swapped gives them from the opposite one.
constexpr TextQuad MapBoxToQuad(const CommonRect& box, const Common::Matrix2D& matrix) {
    const double left = matrix.m_a >= 0 ? box.x1 : box.x2, right = matrix.m_a >= 0 ? box.x2 : box.x1;
    const double bottom = matrix.m_d >= 0 ? box.y1 : box.y2, top = matrix.m_d >= 0 ? box.y2 : box.y1;
    return {matrix.Mult(Point{left, bottom}), matrix.Mult(Point{right, bottom}), matrix.Mult(Point{right, top}),
            matrix.Mult(Point{left, top})};
}

/// For an upright letter of a line that runs down the page: its left side lies along the text.
constexpr TextQuad TurnedDown(const TextQuad& upright) { return {upright[3], upright[0], upright[1], upright[2]}; }

constexpr CommonRect GetQuadBBox(const TextQuad& q) {
    return {std::min({q[0].x, q[1].x, q[2].x, q[3].x}), std::min({q[0].y, q[1].y, q[2].y, q[3].y}),
            std::max({q[0].x, q[1].x, q[2].x, q[3].x}), std::max({q[0].y, q[1].y, q[2].y, q[3].y})};
}

constexpr QuadPoint ToQuadPoint(const TextQuad& quad) { return {quad[0], quad[1], quad[2], quad[3]}; }
constexpr CommonRect GetQuadBBox(const QuadPoint& q) { return GetQuadBBox(TextQuad{q.p1, q.p2, q.p3, q.p4}); }

constexpr Point GetQuadCenter(const TextQuad& q) {
    return {(q[0].x + q[1].x + q[2].x + q[3].x) / 4, (q[0].y + q[1].y + q[2].y + q[3].y) / 4};
}

/// For the library's own use, as is the next: the parallelogram around them all whose sides have their mean directions.
TextQuad UnionQuadAligned(std::span<const TextQuad> quads);

/// Grows `run` over `next` if that continues it: their edges are parallel, at most `distance` lies between them, and
/// their tops and bottoms differ by a quarter of that and half the height of the higher one at most.
bool MergeQuad(QuadPoint& run, const QuadPoint& next, double distance);

}  // namespace vnx::PDF
