#include "PDF/Geometry/Polylines.h"

#include <agg_curves.h>

#include <cmath>

#include "PDF/PathData.h"

namespace vnx::PDF {
namespace {

/// A point that only holds a place.
constexpr uint8_t e_skipped_point = 7;
/// Curves of more pixels than this are cut more coarsely, so that the number of pieces stays bounded.
constexpr double e_largest_fine_curve = 1e7;

bool IsFinite(Point point) { return std::isfinite(point.x) && std::isfinite(point.y); }

}  // namespace

Polylines::Polylines() : mp_curve(std::make_unique<agg::curve4_div>()) {}
Polylines::~Polylines() = default;

void Polylines::Clear() {
    m_points.clear();
    m_starts.clear();
}

void Polylines::MoveTo(Point point) {
    if (!IsFinite(point))
        return;
    m_starts.push_back({m_points.size(), false});
    m_points.push_back(point);
}

Point Polylines::GetPen() const {
    return m_starts.back().is_closed ? m_points[m_starts.back().first_point] : m_points.back();
}

void Polylines::LineTo(Point point) {
    if (m_starts.empty())
        return MoveTo(point);
    if (m_starts.back().is_closed)
        MoveTo(GetPen());
    if (IsFinite(point))
        m_points.push_back(point);
}

void Polylines::Close() {
    if (!m_starts.empty())
        m_starts.back().is_closed = true;
}

void Polylines::CurveTo(Point p1, Point p2, Point p3, const Flattening& how) {
    if (m_starts.empty() || !IsFinite(p1) || !IsFinite(p2) || !IsFinite(p3))
        return LineTo(p3);
    const Point p0 = GetPen();
    const CommonRect hull = QuadBounds({p0.x, p0.y, p1.x, p1.y, p2.x, p2.y, p3.x, p3.y});
    const double size = hull.Width() + hull.Height();

    // The subdivision never ends where its arithmetic overflows or can't resolve the tolerance.
    const double distance = std::max(std::abs(p0.x), std::abs(p0.y)) + size;
    if ((how.visible && !BoxesTouch(hull, *how.visible)) || distance > 1e50 || distance > size * 1e12)
        return LineTo(p3);

    mp_curve->approximation_scale(std::min(how.scale, e_largest_fine_curve / size));
    mp_curve->angle_tolerance(how.angle_tolerance);
    mp_curve->init(p0.x, p0.y, p1.x, p1.y, p2.x, p2.y, p3.x, p3.y);
    Point point;
    mp_curve->vertex(&point.x, &point.y);  // the start
    while (!agg::is_stop(mp_curve->vertex(&point.x, &point.y)))
        LineTo(point);
}

PathView Polylines::Flatten(const PathView& path, const Common::Matrix2D& mtx, const Flattening& how) {
    Clear();
    m_points.reserve(std::min(path.points.size() / 2, how.enough_points));
    std::span<const double> rest = path.points;
    for (size_t i = 0; i < path.operators.size(); ++i) {
        const uint8_t op = path.operators[i];
        if (m_points.size() >= how.enough_points && (op == PathData::e_moveto || op == PathData::e_rect))
            return {path.operators.subspan(i), rest};
        const size_t count = op == e_skipped_point ? 2 : PathData::CoordinateCount(op);
        if (count > rest.size())
            return {};
        const double* c = rest.data();
        const auto at = [&mtx](double x, double y) { return mtx.Mult(Point{x, y}); };
        rest = rest.subspan(count);

        switch (op) {
            case PathData::e_moveto:
                MoveTo(at(c[0], c[1]));
                break;
            case PathData::e_lineto:
                LineTo(at(c[0], c[1]));
                break;
            case PathData::e_cubicto:
                CurveTo(at(c[0], c[1]), at(c[2], c[3]), at(c[4], c[5]), how);
                break;
            case PathData::e_rect:
                MoveTo(at(c[0], c[1]));
                LineTo(at(c[0] + c[2], c[1]));
                LineTo(at(c[0] + c[2], c[1] + c[3]));
                LineTo(at(c[0], c[1] + c[3]));
                Close();
                break;
            case PathData::e_closepath:
                Close();
                break;
            case e_skipped_point:
                break;
            default:
                return {};
        }
    }
    return {};
}

}  // namespace vnx::PDF
