#pragma once

#include <span>

#include "Common/CommonRect.h"
#include "Common/Export.h"
#include "Common/Point.h"

namespace vnx::PDF {

/// A quadrilateral. Around text, p1 to p2 is the bottom edge and p2 to p3 the right one.
struct QuadPoint {
    constexpr QuadPoint() = default;
    constexpr QuadPoint(Point first, Point second, Point third, Point fourth)
        : p1(first), p2(second), p3(third), p4(fourth) {}
    /// Counter-clockwise from (x1, y1).
    constexpr explicit QuadPoint(const CommonRect& r)
        : p1{r.x1, r.y1}, p2{r.x2, r.y1}, p3{r.x2, r.y2}, p4{r.x1, r.y2} {}

    constexpr QuadPoint Mapped(const Common::Matrix2D& m) const {
        return {m.Mult(p1), m.Mult(p2), m.Mult(p3), m.Mult(p4)};
    }
    friend constexpr bool operator==(const QuadPoint&, const QuadPoint&) = default;

    Point p1, p2, p3, p4;
};

// Merging the quadrilaterals of text. `along` and `across` are the directions of the line, as vectors.

/// Whether `b` continues `a`: no more than `gap` lies between them, and their bottoms and tops differ by no more
/// than `edge_tolerance`.
VNX_API bool CanUnionQuadAligned(const QuadPoint& a, const QuadPoint& b, Point along, Point across, double gap,
                                 double edge_tolerance);

/// Replaces `quad` by the box around it and the others whose edges run in the two directions.
VNX_API void UnionQuadAligned(QuadPoint& quad, std::span<const QuadPoint> others, Point along, Point across);

}  // namespace vnx::PDF
