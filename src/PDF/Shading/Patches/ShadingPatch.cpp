/*
 * Builds the sixteen control points of a patch and derives curves and a colour measure from them.
 * Both kinds of patch end up in the same array, so evaluation needn't tell them apart. A surface
 * point takes two steps: one parameter is fixed to get a curve, then PointOn follows that curve
 * along the other.
 */
#include "PDF/Shading/Patches/ShadingPatch.h"

namespace vnx::PDF::Shd {

namespace {

/// The indices along u and v of the points, in the order of a stream.
constexpr int e_u_indices[] = {0, 0, 0, 0, 1, 2, 3, 3, 3, 3, 2, 1, 1, 1, 2, 2};
constexpr int e_v_indices[] = {0, 1, 2, 3, 3, 3, 3, 2, 1, 0, 0, 0, 1, 2, 2, 1};

Point Mix(Point from, Point to, double fraction) { return (1 - fraction) * from + fraction * to; }

}  // namespace

Point PointOn(const Curve& curve, double t) {
    const double s = 1 - t;
    return s * s * s * curve[0] + 3 * t * s * s * curve[1] + 3 * t * t * s * curve[2] + t * t * t * curve[3];
}

ShadingPatch::ShadingPatch(std::span<const Point> points, std::vector<float> colors) : m_colors(std::move(colors)) {
    // The index tables and m_points hold sixteen, so more points must not be passed.
    for (size_t i = 0; i < points.size(); ++i)
        At(e_u_indices[i], e_v_indices[i]) = points[i];
    // Needs the whole outline in place, since the inner points are computed from it.
    if (points.size() < m_points.size())
        FillCoonsInterior();
}

// Control points blend as the curves do: the two ruled surfaces, less the bilinear one between the corners.
void ShadingPatch::FillCoonsInterior() {
    for (int i : {1, 2}) {
        for (int j : {1, 2}) {
            // For the point (1, 1) the outline point (0, 1) weighs 2/3, (3, 1) weighs 1/3 and the
            // corner (0, 0) weighs -4/9. All weights add up to 1, so moving the outline moves the
            // inner points with it.
            const double u = i / 3.0, v = j / 3.0;
            At(i, j) = Mix(At(0, j), At(3, j), u) + Mix(At(i, 0), At(i, 3), v) -
                       Mix(Mix(At(0, 0), At(3, 0), u), Mix(At(0, 3), At(3, 3), u), v);
        }
    }
}

// Each set of four points with the same u index shrinks to one point at v, which is a control
// point of the resulting curve.
Curve ShadingPatch::GetCurveAlongU(double v) const {
    Curve curve;
    for (int i = 0; i < 4; ++i)
        curve[i] = PointOn({At(i, 0), At(i, 1), At(i, 2), At(i, 3)}, v);
    return curve;
}

Curve ShadingPatch::GetCurveAlongV(double u) const {
    Curve curve;
    for (int j = 0; j < 4; ++j)
        curve[j] = PointOn({At(0, j), At(1, j), At(2, j), At(3, j)}, u);
    return curve;
}

double ShadingPatch::GetColorTwist() const {
    const int count = GetComponentNum();
    double twist = 0;
    // The corners lie count values apart. A component with 1, 0, 1, 0 is 0.5 in the middle but 1
    // halfway between the first and third corner, and the formula gives 2 / 4 = 0.5. The largest
    // component decides.
    for (const float* c = m_colors.data(); c != m_colors.data() + count; ++c)
        twist = std::max(twist, std::abs(double(c[0]) - c[count] + c[2 * count] - c[3 * count]) / 4);
    return twist;
}

}  // namespace vnx::PDF::Shd
