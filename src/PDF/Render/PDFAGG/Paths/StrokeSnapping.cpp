#include "PDF/Render/PDFAGG/Paths/StrokeSnapping.h"

#include <cmath>
#include <optional>

#include "PDF/PathData.h"

namespace vnx::PDF {
namespace {

/// The coordinate that stays (almost) the same along a segment: 0 for x, 1 for y.
std::optional<int> FindSteadyAxis(const double* a, const double* b) {
    const double dx = std::abs(a[0] - b[0]), dy = std::abs(a[1] - b[1]);
    if (dx == 0 && dy == 0)
        return std::nullopt;
    if (dx == 0 || (dx <= 0.5 && dy / dx >= 28.64))
        return 0;
    if (dy <= 0.5 && dy / dx <= 0.035)
        return 1;
    return std::nullopt;
}

/// A lone line takes the odd or even width that is nearer to its own.
double GetSingleLineWidth(double width) {
    const double half = width / 2;
    if (std::abs(half - std::floor(half) - 0.5) < 0.25)
        return 2 * std::floor(half + 0.2) + 1;
    return std::max(1.0, 2 * std::floor(half + 0.2 + 0.5));
}

}  // namespace

bool SnapStroke(const PathView& path, std::vector<double>& snapped_points, double& width) {
    snapped_points.assign(path.points.begin(), path.points.end());
    if (path.operators.empty() || path.operators[0] != PathData::e_moveto)
        return false;

    const bool is_single = path.points.size() == 4;
    const double pixels = is_single ? GetSingleLineWidth(width) : std::max(1.0, std::floor(width + 0.75));
    const bool is_odd = std::fmod(pixels, 2) != 0;

    bool has_snapped = false;
    const auto snap = [&](size_t from, size_t to) {
        const std::optional<int> axis = FindSteadyAxis(&path.points[from], &path.points[to]);
        if (!axis)
            return;
        const double middle = (path.points[from + *axis] + path.points[to + *axis]) / 2;
        snapped_points[from + *axis] = snapped_points[to + *axis] =
            is_odd ? std::floor(middle) + 0.5 : std::floor(middle + 0.5);
        has_snapped = true;
    };

    size_t next = 0, start = 0;
    for (const uint8_t op : path.operators) {
        if (op == PathData::e_moveto)
            start = next;
        else if (op == PathData::e_lineto)
            snap(next - 2, next);
        else if (op == PathData::e_closepath && next - 2 > start + 2)
            snap(next - 2, start);
        next += PathData::CoordinateCount(op);
    }
    if (has_snapped)
        width = pixels;
    return has_snapped;
}

}  // namespace vnx::PDF
