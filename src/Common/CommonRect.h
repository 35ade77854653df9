#pragma once

#include <cmath>
#include <span>

#include "Common/Export.h"
#include "Common/Matrix2D.h"
#include "Common/Point.h"

namespace vnx {

/// A rectangle by two opposite corners, in any order. It is "normalised" when x1 <= x2 and y1 <= y2.
class VNX_API CommonRect {
public:
    constexpr CommonRect() = default;
    constexpr CommonRect(double left, double bottom, double right, double top)
        : x1(left), y1(bottom), x2(right), y2(top) {}

    void Get(double& out_x1, double& out_y1, double& out_x2, double& out_y2) const;
    constexpr void Set(double left, double bottom, double right, double top) { *this = {left, bottom, right, top}; }

    double Width() const { return std::abs(x2 - x1); }
    double Height() const { return std::abs(y2 - y1); }

    /// Edges count as inside.
    bool Contains(double x, double y) const;
    bool ContainsRect(const CommonRect& other) const;

    /// Becomes the intersection; when that has no area, becomes (0, 0, 0, 0) and returns false.
    bool IntersectRect(const CommonRect& r1, const CommonRect& r2);
    void UnionWith(const CommonRect& other);
    /// Keeps the order of the corners.
    void ExtendToPoint(double x, double y);
    void Inflate(double amount) { Inflate(amount, amount); }
    void Inflate(double dx, double dy);

    constexpr CommonRect Normalized() const {
        return {x1 > x2 ? x2 : x1, y1 > y2 ? y2 : y1, x1 > x2 ? x1 : x2, y1 > y2 ? y1 : y2};
    }
    constexpr void Normalize() { *this = Normalized(); }
    /// Normalises, then rounds x1 and y1 toward zero, x2 and y2 away from it.
    void RoundToWholeNumbers();

    /// The normalised box around the mapped corners; a plain copy for the identity.
    CommonRect GetTransformedBBox(const Common::Matrix2D& matrix) const;

    /// The same area, within rounding of the last bit.
    bool ApproxEqual(const CommonRect& other) const;
    friend constexpr bool operator==(const CommonRect&, const CommonRect&) = default;

    double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
};

namespace Common {

/// Maps the corners (x1, y1), (x2, y1), (x2, y2), (x1, y2) into `quad` and replaces `rect` by the box around them.
/// x1 and x2 change places first when the matrix's a is negative, y1 and y2 when its d is.
VNX_API void RectToQuad(CommonRect& rect, const Matrix2D& matrix, std::span<Point, 4> quad);

}  // namespace Common
}  // namespace vnx
