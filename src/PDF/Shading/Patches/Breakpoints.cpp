/*
 * Finds where to cut a patch so that straight chords between the cuts follow it closely enough.
 * SubdividePatchEdges puts four curves of each direction into pixels as an IsoCurve, and Bisect
 * halves the intervals for which that curve reports a distortion or a change of colour. Each curve
 * refines the list its predecessors left, so one list serves all four. Bisect expects its list in
 * ascending order and leaves it that way.
 */
#include "PDF/Shading/Patches/Breakpoints.h"

#include <algorithm>
#include <queue>

#include "Common/Fractions.h"
#include "Common/Numeric.h"
#include "PDF/Color/ColorSpaceImpl.h"

namespace vnx::PDF::Shd {

namespace {

/// In pixels: how far a side may bulge from its chords, and the size of a patch that is not worth cutting.
constexpr double e_half_pixel = 0.5;

struct Interval {
    double from, to;
    // Shorter counts as less, so the top of the priority queue is the longest interval.
    bool operator<(const Interval& other) const { return to - from < other.to - other.from; }
};

/// Halves the intervals between the values that `should_split` names, the longest first.
template <class ShouldSplit>
void Bisect(std::vector<double>& values, size_t max_count, ShouldSplit should_split) {
    std::priority_queue<Interval> intervals;
    for (size_t i = 1; i < values.size(); ++i)
        intervals.push({values[i - 1], values[i]});

    while (!intervals.empty() && values.size() < max_count) {
        const Interval interval = intervals.top();
        intervals.pop();
        // An interval dropped here never comes back. Dropping those of nearly no length keeps a
        // predicate that stays true from spending max_count on one spot.
        if (Common::AlmostEqual(interval.from, interval.to) || !should_split(interval))
            continue;
        const double middle = (interval.from + interval.to) * 0.5;
        intervals.push({interval.from, middle});
        intervals.push({middle, interval.to});
        values.push_back(middle);
    }
    std::ranges::sort(values);
}

/// A curve from one side of a patch to the other, in pixels.
class IsoCurve {
public:
    IsoCurve(const ShadingPatch& patch, bool is_along_u, double other_parameter, const Common::Matrix2D& matrix)
        : m_patch(patch),
          m_is_along_u(is_along_u),
          m_other(other_parameter),
          m_curve(Transformed(is_along_u ? patch.GetCurveAlongU(m_other) : patch.GetCurveAlongV(m_other), matrix)) {}

    bool EndsInOnePixel() const {
        return std::trunc(m_curve[0].x) == std::trunc(m_curve[3].x) &&
               std::trunc(m_curve[0].y) == std::trunc(m_curve[3].y);
    }

    /// A quick look at the control points: if true, no interval is distorted.
    bool IsEven(double tolerance) const {
        // A cubic's second derivative is at most 6 times the longer of these second differences,
        // and a curve strays from an evenly run chord by at most an eighth of that bound, hence
        // 0.75 below. Control points at x = 0, 0, 3, 3 give differences of 3 and -3 and a bound of
        // 2.25 pixels, which does not count as even.
        const double bend = std::max(SquaredLength(m_curve[0] - 2 * m_curve[1] + m_curve[2]),
                                     SquaredLength(m_curve[1] - 2 * m_curve[2] + m_curve[3]));
        return 0.75 * std::sqrt(bend) < std::min(tolerance, e_half_pixel);
    }

    // Compares nine inner points with the chord twice: with the point at the same fraction, which
    // catches an uneven pace, and with the line, which catches a bulge. A point 2 pixels ahead on
    // a straight side fails only the first, at tolerance 1.
    bool IsDistorted(Interval interval, double tolerance) const {
        const Point start = PointOn(m_curve, interval.from), end = PointOn(m_curve, interval.to);
        for (int tenths = 1; tenths <= 9; ++tenths) {
            const double fraction = tenths / 10.0;
            const Point point = PointOn(m_curve, interval.from + fraction * (interval.to - interval.from));
            if (SquaredLength(point - (start + fraction * (end - start))) >= tolerance * tolerance ||
                SquaredDistanceToLine(point, start, end) >= e_half_pixel * e_half_pixel)
                return true;
        }
        return false;
    }

    bool ChangesColor(Interval interval, const ColorSpace& color_space) const {
        const auto from = GetRGB(interval.from, color_space), to = GetRGB(interval.to, color_space);
        return !std::ranges::equal(from, to, [](double a, double b) { return std::abs(a - b) <= e_color_tolerance; });
    }

private:
    std::array<double, 3> GetRGB(double t, const ColorSpace& color_space) const {
        double color[ColorSpace::e_max_components];
        m_patch.EvaluateColor(m_is_along_u ? t : m_other, m_is_along_u ? m_other : t, color);
        color_space.Impl().Convert(Color::DeviceModel::e_rgb, color, color);
        return {ClampUnit(color[0]), ClampUnit(color[1]), ClampUnit(color[2])};
    }

    const ShadingPatch& m_patch;
    bool m_is_along_u;
    double m_other;
    Curve m_curve;
};

}  // namespace

void Breakpoints::Equalize() {
    Bisect(u.size() < v.size() ? u : v, std::max(u.size(), v.size()), [](Interval) { return true; });
}

Breakpoints SubdividePatchEdges(const ShadingPatch& patch, const ColorSpace& color_space, const MeshRequest& request,
                                size_t max_count) {
    Breakpoints breakpoints;
    const CommonRect box = patch.GetDeviceBBox(request.matrix);
    if (box.Width() < e_half_pixel && box.Height() < e_half_pixel)
        return breakpoints;

    for (const bool is_along_u : {true, false}) {
        std::vector<double>& values = is_along_u ? breakpoints.u : breakpoints.v;
        // Cuts for colour alone stop once the list has more than this many intervals. A box 10
        // pixels wide at tolerance 2 gives 5, so they go on while there are at most 6 values.
        const double color_budget = std::floor((is_along_u ? box.Width() : box.Height()) / request.tolerance);
        // The inner points of a tensor-product patch can warp it between straight sides.
        for (const double other_parameter : {0.0, 1.0, 1 / 3.0, 2 / 3.0}) {
            const IsoCurve curve(patch, is_along_u, other_parameter, request.matrix);
            if (curve.IsEven(request.tolerance) && !curve.EndsInOnePixel())
                continue;
            Bisect(values, max_count, [&](Interval interval) {
                return curve.IsDistorted(interval, request.tolerance) ||
                       (curve.EndsInOnePixel() && values.size() <= color_budget + 1 &&
                        curve.ChangesColor(interval, color_space));
            });
        }
    }
    return breakpoints;
}

}  // namespace vnx::PDF::Shd
