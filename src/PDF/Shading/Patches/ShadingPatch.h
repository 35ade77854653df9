#pragma once

#include <array>
#include <vector>

#include "Common/PlaneGeometry.h"

namespace vnx::PDF::Shd {

/// The corners of a cell of a patch.
using CellQuad = std::array<Point, 4>;

/// The four control points of a cubic Bézier curve.
using Curve = std::array<Point, 4>;

Point PointOn(const Curve& curve, double t);

/// A bicubic surface over the unit square of the parameters u and v, with a colour at each corner.
/// A Coons patch is kept as the tensor-product patch that has the same surface.
class ShadingPatch {
public:
    /// `points` as in a stream: twelve round the outline from (0, 0) by way of (0, 1), then the four inner ones of
    /// a tensor-product patch. `colors`: those of the corners in the same order, one after another.
    ShadingPatch(std::span<const Point> points, std::vector<float> colors);

    int GetComponentNum() const { return static_cast<int>(m_colors.size() / 4); }

    Point Evaluate(double u, double v) const { return PointOn(GetCurveAlongU(v), u); }
    Curve GetCurveAlongU(double v) const;
    Curve GetCurveAlongV(double u) const;

    /// Bilinear between the corners. Writes GetComponentNum() values.
    template <class Real>
    void EvaluateColor(double u, double v, Real* color) const {
        const int count = GetComponentNum();
        for (const float* c = m_colors.data(); c != m_colors.data() + count; ++c) {
            const double at_v0 = c[0] + u * (double(c[3 * count]) - c[0]);
            const double at_v1 = c[count] + u * (double(c[2 * count]) - c[count]);
            *color++ = static_cast<Real>(at_v0 + v * (at_v1 - at_v0));
        }
    }

    /// By how much the colour in the middle of the patch differs from that in the middle of a diagonal.
    /// For a part of the patch it is less, in proportion to the part's area in u and v.
    double GetColorTwist() const;

    /// Around the control points, and so around the surface.
    CommonRect GetDeviceBBox(const Common::Matrix2D& matrix) const {
        return BoundingBox(Transformed(m_points, matrix));
    }

private:
    Point& At(int u_index, int v_index) { return m_points[4 * u_index + v_index]; }
    const Point& At(int u_index, int v_index) const { return m_points[4 * u_index + v_index]; }
    void FillCoonsInterior();

    std::array<Point, 16> m_points;
    std::vector<float> m_colors;
};

}  // namespace vnx::PDF::Shd
