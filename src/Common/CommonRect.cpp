#include "Common/CommonRect.h"

#include <algorithm>

#include "Common/Numeric.h"

namespace vnx {
namespace {

double AwayFromZero(double value) { return value < 0 ? std::floor(value) : std::ceil(value); }

void Extend(double& first, double& second, double value) {
    double& low = second >= first ? first : second;
    double& high = second >= first ? second : first;
    low = std::min(low, value);
    high = std::max(high, value);
}

}  // namespace

void CommonRect::Get(double& out_x1, double& out_y1, double& out_x2, double& out_y2) const {
    out_x1 = x1;
    out_y1 = y1;
    out_x2 = x2;
    out_y2 = y2;
}

bool CommonRect::Contains(double x, double y) const {
    const CommonRect box = Normalized();
    return x >= box.x1 && x <= box.x2 && y >= box.y1 && y <= box.y2;
}

bool CommonRect::ContainsRect(const CommonRect& other) const {
    return Contains(other.x1, other.y1) && Contains(other.x2, other.y2);
}

bool CommonRect::IntersectRect(const CommonRect& r1, const CommonRect& r2) {
    const CommonRect a = r1.Normalized(), b = r2.Normalized();
    Set(std::max(a.x1, b.x1), std::max(a.y1, b.y1), std::min(a.x2, b.x2), std::min(a.y2, b.y2));
    if (x1 < x2 && y1 < y2)
        return true;
    Set(0, 0, 0, 0);
    return false;
}

void CommonRect::UnionWith(const CommonRect& other) {
    const CommonRect a = Normalized(), b = other.Normalized();
    Set(std::min(a.x1, b.x1), std::min(a.y1, b.y1), std::max(a.x2, b.x2), std::max(a.y2, b.y2));
}

void CommonRect::ExtendToPoint(double x, double y) {
    Extend(x1, x2, x);
    Extend(y1, y2, y);
}

void CommonRect::Inflate(double dx, double dy) {
    Normalize();
    Set(x1 - dx, y1 - dy, x2 + dx, y2 + dy);
}

void CommonRect::RoundToWholeNumbers() {
    Normalize();
    Set(std::trunc(x1), std::trunc(y1), AwayFromZero(x2), AwayFromZero(y2));
}

CommonRect CommonRect::GetTransformedBBox(const Common::Matrix2D& matrix) const {
    CommonRect box = *this;
    Point corners[4];
    if (!matrix.IsIdentity())
        Common::RectToQuad(box, matrix, corners);
    return box;
}

bool CommonRect::ApproxEqual(const CommonRect& other) const {
    using Common::AlmostEqual;
    const CommonRect a = Normalized(), b = other.Normalized();
    return AlmostEqual(a.x1, b.x1) && AlmostEqual(a.y1, b.y1) && AlmostEqual(a.x2, b.x2) && AlmostEqual(a.y2, b.y2);
}

void Common::RectToQuad(CommonRect& rect, const Matrix2D& matrix, std::span<Point, 4> quad) {
    if (matrix.m_a < 0)
        std::swap(rect.x1, rect.x2);
    if (matrix.m_d < 0)
        std::swap(rect.y1, rect.y2);
    quad[0] = matrix.Mult({rect.x1, rect.y1});
    quad[1] = matrix.Mult({rect.x2, rect.y1});
    quad[2] = matrix.Mult({rect.x2, rect.y2});
    quad[3] = matrix.Mult({rect.x1, rect.y2});

    rect.Set(quad[0].x, quad[0].y, quad[0].x, quad[0].y);
    for (const Point& corner : quad.subspan<1>())
        rect.Set(std::min(rect.x1, corner.x), std::min(rect.y1, corner.y), std::max(rect.x2, corner.x),
                 std::max(rect.y2, corner.y));
}

}  // namespace vnx
