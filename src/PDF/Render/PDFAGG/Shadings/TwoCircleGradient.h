#pragma once

#include <optional>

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
          m_extend_start(extend_start),
          m_extend_end(extend_end) {}

    /// The largest t whose circle is painted and runs through the point; in an extension it is below 0 or above 1.
    std::optional<double> Evaluate(Point p) const {
        // The circle through p solves a t^2 + 2 b t + c = 0.
        const double b = Dot(p, m_offset) + m_dr * m_r0, c = m_r0 * m_r0 - SquaredLength(p);
        if (m_is_linear) [[unlikely]] {
            if (m_dr == 0 && m_offset == Point{})
                return c >= 0 ? -1 : 2;
            return b != 0 ? IfPainted(-c / (2 * b)) : c == 0 ? std::optional(-1.0) : std::nullopt;
        }
        const double discriminant = b * b - m_a * c;
        if (!(discriminant >= 0))
            return std::nullopt;
        const double middle = -b * m_inverse_a, spread = std::sqrt(discriminant) * std::abs(m_inverse_a);
        const std::optional<double> larger = IfPainted(middle + spread);
        return larger ? larger : IfPainted(middle - spread);
    }

private:
    std::optional<double> IfPainted(double t) const {
        if ((t >= 0 && t <= 1) || ((t < 0 ? m_extend_start : m_extend_end) && m_r0 + t * m_dr >= 0))
            return t;
        return std::nullopt;
    }

    double m_r0, m_dr;
    Point m_offset;
    double m_a;
    bool m_is_linear;  // one circle touches the other from within, or they are the same
    double m_inverse_a;
    bool m_extend_start, m_extend_end;
};

}  // namespace vnx::PDF
