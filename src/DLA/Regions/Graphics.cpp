#include "DLA/Regions/Graphics.h"

#include <cmath>

#include "Common/PlaneGeometry.h"

namespace vnx::DLA {

Region::Kind PathSegment::TellKind(Point start, Point end) {
    constexpr double e_max_slope = 0.0871557;  // the sine of 5 degrees
    const Point way = end - start;
    const double limit = e_max_slope * Length(way);
    if (std::abs(way.y) < limit)
        return e_horizontal;
    return std::abs(way.x) < limit ? e_vertical : e_other_line;
}

void PathSegment::Transform(const Common::Matrix2D& matrix) {
    matrix.Mult(m_x1, m_y1);
    matrix.Mult(m_x2, m_y2);
    SetBBox(CommonRect(m_x1, m_y1, m_x2, m_y2).Normalized());
    const bool is_line = m_kind == e_horizontal || m_kind == e_vertical || m_kind == e_other_line;
    if (is_line && (m_x1 != m_x2 || m_y1 != m_y2))
        m_kind = TellKind({m_x1, m_y1}, {m_x2, m_y2});
}

}  // namespace vnx::DLA
