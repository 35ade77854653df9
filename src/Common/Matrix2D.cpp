#include "Common/Matrix2D.h"

#include <algorithm>
#include <cmath>

#include "Common/Numeric.h"

namespace vnx::Common {
namespace {

constexpr double e_decompose_tolerance = 1e-8;

Matrix2D Transposed(const Matrix2D& m) { return {m.m_a, m.m_c, m.m_b, m.m_d, 0, 0}; }

/// The rotation or reflection that leaves a symmetric stretch when it is taken out of `m`.
Matrix2D OrthogonalPart(const Matrix2D& m, double orientation) {
    const double x = m.m_a + orientation * m.m_d;
    const double y = m.m_b - orientation * m.m_c;
    const double length = std::hypot(x, y);
    if (length == 0)
        return {};
    return {x / length, y / length, -orientation * y / length, orientation * x / length, 0, 0};
}

/// The smallest rotation that turns the coordinate axes into those along which a symmetric matrix stretches.
Matrix2D StretchAxes(const Matrix2D& stretch) {
    if (std::abs(stretch.m_b) <= 1e-12 * (stretch.m_a + stretch.m_d))
        return {};
    return Matrix2D::RotationMatrix(-std::atan(2 * stretch.m_b / (stretch.m_a - stretch.m_d)) / 2);
}

/// A matrix that only flips an axis hands the flip to the scale.
void MoveFlipsToScale(Matrix2D& m, Matrix2D& scale) {
    if (m.m_b != 0 || m.m_c != 0)
        return;
    if (m.m_a == -1) {
        m.m_a = 1;
        scale.m_a = -scale.m_a;
    }
    if (m.m_d == -1) {
        m.m_d = 1;
        scale.m_d = -scale.m_d;
    }
}

bool IsClose(const Matrix2D& x, const Matrix2D& y) {
    const double differences[] = {x.m_a - y.m_a, x.m_b - y.m_b, x.m_c - y.m_c,
                                  x.m_d - y.m_d, x.m_h - y.m_h, x.m_v - y.m_v};
    return std::ranges::all_of(differences, [](double value) { return std::abs(value) < e_decompose_tolerance; });
}

}  // namespace

Matrix2D Matrix2D::RotationMatrix(double radians) {
    const double cos = std::cos(radians), sin = std::sin(radians);
    return {cos, -sin, sin, cos, 0, 0};
}

Matrix2D Matrix2D::Inverse() const {
    const double det = Determinant();
    if (det == 0)
        return {};
    return {m_d / det, -m_b / det, -m_c / det, m_a / det, (m_c * m_v - m_d * m_h) / det, (m_b * m_h - m_a * m_v) / det};
}

bool Matrix2D::IsIdentity() const {
    return m_b == 0 && m_c == 0 && m_h == 0 && m_v == 0 && AlmostEqual(m_a, 1) && AlmostEqual(m_d, 1);
}

bool Matrix2D::IsZero() const { return *this == ZeroMatrix(); }

bool Matrix2D::Decompose(Matrix2D& scale, Matrix2D& shear, Matrix2D& rotation, Matrix2D& translation) const {
    const Matrix2D whole = *this;  // an output may be this matrix
    const Matrix2D linear(m_a, m_b, m_c, m_d, 0, 0);
    const double orientation = Determinant() < 0 ? -1 : 1;
    const Matrix2D orthogonal = OrthogonalPart(linear, orientation);
    const Matrix2D stretch = Transposed(orthogonal) * linear;
    const Matrix2D axes = StretchAxes(stretch);
    const Matrix2D factors = Transposed(axes) * stretch * axes;

    translation.Set(1, 0, 0, 1, whole.m_h, whole.m_v);
    rotation = orthogonal * axes;
    rotation.Scale(orientation, orientation);
    scale.Set(orientation * factors.m_a, 0, 0, orientation * factors.m_d, 0, 0);
    shear = Transposed(axes);
    if (std::abs(scale.m_a) < e_decompose_tolerance || std::abs(scale.m_d) < e_decompose_tolerance)
        return false;
    const bool is_exact = IsClose(translation * rotation * scale * shear, whole);

    MoveFlipsToScale(rotation, scale);
    shear.m_b *= scale.m_d / scale.m_a;  // lets the scale come first
    shear.m_c *= scale.m_a / scale.m_d;
    for (double* value : {&rotation.m_a, &rotation.m_b, &rotation.m_c, &rotation.m_d})
        if (std::abs(*value) <= 1e-10)
            *value = 0;
    return is_exact;
}

}  // namespace vnx::Common
