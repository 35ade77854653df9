#pragma once

#include "Common/Export.h"
#include "Common/Point.h"

namespace vnx::Common {

/// An affine map in PDF order: (x, y) goes to (a x + c y + h, b x + d y + v).
class VNX_API Matrix2D {
public:
    constexpr Matrix2D() = default;
    constexpr Matrix2D(double a, double b, double c, double d, double h, double v)
        : m_a(a), m_b(b), m_c(c), m_d(d), m_h(h), m_v(v) {}

    static constexpr Matrix2D IdentityMatrix() { return {}; }
    static constexpr Matrix2D ZeroMatrix() { return {0, 0, 0, 0, 0, 0}; }
    /// Turns clockwise where y grows upward.
    static Matrix2D RotationMatrix(double radians);

    constexpr void Set(double a, double b, double c, double d, double h, double v) { *this = {a, b, c, d, h, v}; }

    constexpr void Mult(double& x, double& y) const {
        const Point mapped = Mult(Point{x, y});
        x = mapped.x;
        y = mapped.y;
    }
    [[nodiscard]] constexpr Point Mult(Point p) const {
        return {m_a * p.x + m_c * p.y + m_h, m_b * p.x + m_d * p.y + m_v};
    }

    /// The given map is applied first, then the old one: the rule of the "cm" operator.
    constexpr void Concat(double a, double b, double c, double d, double h, double v) {
        Set(m_a * a + m_c * b, m_b * a + m_d * b, m_a * c + m_c * d, m_b * c + m_d * d, m_a * h + m_c * v + m_h,
            m_b * h + m_d * v + m_v);
    }
    constexpr Matrix2D& operator*=(const Matrix2D& first) {
        Concat(first.m_a, first.m_b, first.m_c, first.m_d, first.m_h, first.m_v);
        return *this;
    }
    friend constexpr Matrix2D operator*(Matrix2D second, const Matrix2D& first) { return second *= first; }
    friend constexpr bool operator==(const Matrix2D&, const Matrix2D&) = default;

    /// Applied after the matrix.
    constexpr void Translate(double h, double v) {
        m_h += h;
        m_v += v;
    }
    /// Applied before the matrix.
    constexpr void Scale(double sx, double sy) { Concat(sx, 0, 0, sy, 0, 0); }

    constexpr double Determinant() const { return m_a * m_d - m_b * m_c; }
    /// The identity when the determinant is 0.
    [[nodiscard]] Matrix2D Inverse() const;

    /// Within rounding of the last bit.
    bool IsIdentity() const;
    bool IsZero() const;

    /// Splits the matrix into translation * rotation * shear * scale. A reflection shows as a negative scale.
    /// False for a matrix that flattens the plane, or enlarges it millions of times; the outputs then mean nothing.
    bool Decompose(Matrix2D& scale, Matrix2D& shear, Matrix2D& rotation, Matrix2D& translation) const;

    double m_a = 1, m_b = 0, m_c = 0, m_d = 1, m_h = 0, m_v = 0;
};

}  // namespace vnx::Common
