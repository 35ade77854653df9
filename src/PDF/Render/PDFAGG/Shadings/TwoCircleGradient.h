#pragma once

#include <algorithm>
#include <cmath>

#include "Common/PlaneGeometry.h"

namespace vnx::PDF {

/// The circles of a radial shading: circle t has the centre t * offset and the radius r0 + t * (r1 - r0).
class TwoCircleGradient {
public:
    TwoCircleGradient(double r0, Point offset, double r1, bool extend_start, bool extend_end)
        : m_r0(r0),
          m_dr(r1 - r0),
          m_offset(offset),
          m_a(m_dr * m_dr - SquaredLength(offset)),
          m_is_linear(std::abs(m_a) <= 1e-9 * (m_dr * m_dr + SquaredLength(offset))),
          m_inverse_a(m_is_linear ? 0 : 1 / m_a),
          m_least_t(!extend_start ? 0
                    : m_dr > 0    ? std::min(-r0 / m_dr, 0.0)
                                  : -HUGE_VAL),
          m_greatest_t(!extend_end ? 1
                       : m_dr < 0  ? std::max(-r0 / m_dr, 1.0)
                                   : HUGE_VAL) {}

    /// The largest t whose circle is painted and runs through the point; in an extension it is below 0 or above 1.
    /// NaN where there is none: with std::optional, a page of one gradient took three times as long.
    double Evaluate(Point p) const {
        // The circle through p solves a t^2 + 2 b t + c = 0.
        const double b = Dot(p, m_offset) + m_dr * m_r0, c = m_r0 * m_r0 - SquaredLength(p);
        if (m_is_linear) [[unlikely]] {
            if (m_dr == 0 && m_offset == Point{})
                return c >= 0 ? -1 : 2;
            return b != 0 ? IfPainted(-c / (2 * b)) : c == 0 ? -1 : NAN;
        }
        const double discriminant = b * b - m_a * c;
        if (!(discriminant >= 0))
            return NAN;
        const double middle = -b * m_inverse_a, spread = std::sqrt(discriminant) * std::abs(m_inverse_a);
        return IfPainted(middle + spread <= m_greatest_t ? middle + spread : middle - spread);
    }

private:
    double IfPainted(double t) const { return t >= m_least_t && t <= m_greatest_t ? t : NAN; }

    double m_r0, m_dr;
    Point m_offset;
    double m_a;
    bool m_is_linear;  // one circle touches the other from within, or they are the same
    double m_inverse_a;
    double m_least_t, m_greatest_t;  // an extension ends where the radius has shrunk to 0
};

}  // namespace vnx::PDF
