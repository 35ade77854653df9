#include "PDF/Geometry/DeviceGeometry.h"

#include <cmath>

#include "Common/PlaneGeometry.h"

namespace vnx::PDF {
namespace {

constexpr double e_sqrt_half = 0.707106781;

}  // namespace

Quad TransformCorners(const CommonRect& rect, const Common::Matrix2D& mtx) {
    Quad quad{rect.x1, rect.y1, rect.x2, rect.y1, rect.x2, rect.y2, rect.x1, rect.y2};
    for (int i = 0; i < 8; i += 2)
        mtx.Mult(quad[i], quad[i + 1]);
    return quad;
}

CommonRect QuadBounds(const Quad& q) {
    return {std::min({q[0], q[2], q[4], q[6]}), std::min({q[1], q[3], q[5], q[7]}), std::max({q[0], q[2], q[4], q[6]}),
            std::max({q[1], q[3], q[5], q[7]})};
}

bool IsAxisAligned(const Quad& q) {
    return (q[0] == q[6] && q[2] == q[4] && q[1] == q[3] && q[5] == q[7]) ||
           (q[0] == q[2] && q[4] == q[6] && q[3] == q[5] && q[1] == q[7]);
}

PixelBox RoundOut(const CommonRect& rect, const PixelBox& limit) {
    const CommonRect r = Intersection(rect, ToRect(limit));
    return {static_cast<int>(std::floor(r.x1)), static_cast<int>(std::floor(r.y1)), static_cast<int>(std::ceil(r.x2)),
            static_cast<int>(std::ceil(r.y2))};
}

CommonRect ToRect(const PixelBox& box) { return CommonRect(box.x1, box.y1, box.x2, box.y2); }

bool IsInvertible(const Common::Matrix2D& mtx) {
    return std::isnormal(mtx.Determinant()) && std::isfinite(mtx.m_h) && std::isfinite(mtx.m_v);
}

double GetTransformScale(const Common::Matrix2D& m) {
    return Length(e_sqrt_half * Point{m.m_a + m.m_c, m.m_b + m.m_d});
}

double GetZoom(const Common::Matrix2D& m) { return Length(e_sqrt_half * Point{m.m_a + m.m_b, m.m_c + m.m_d}); }

}  // namespace vnx::PDF
