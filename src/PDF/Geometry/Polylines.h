#pragma once

#include <memory>
#include <vector>

#include "PDF/Geometry/DeviceGeometry.h"

namespace agg {
class curve4_div;
}

namespace vnx::PDF {

/// How finely curves are cut into lines.
struct Flattening {
    double scale = 1;            ///< device pixels to a unit of the result; more gives finer pieces
    double angle_tolerance = 0;  ///< in radians; 0: only the distance counts
    /// Where one is given, curves that stay outside it become straight lines. That is good enough for a fill.
    const CommonRect* visible = nullptr;
    size_t enough_points = SIZE_MAX;
};

/// A path without curves. Keep one to reuse its memory.
class Polylines {
public:
    struct Line {
        std::span<const Point> points;
        bool is_closed;
    };

    Polylines();
    ~Polylines();

    /// Becomes the transformed path. It ends at an operator that is unknown or lacks coordinates.
    /// Returns the subpaths that are left once it has enough points.
    PathView Flatten(const PathView& path, const Common::Matrix2D& mtx, const Flattening& how = {});

    void Clear();
    /// Points that are not finite are left out.
    void MoveTo(Point point);
    void LineTo(Point point);
    void Close();

    size_t GetCount() const { return m_starts.size(); }
    /// A line of one point is a move that led nowhere.
    Line Get(size_t index) const {
        const size_t end = index + 1 < m_starts.size() ? m_starts[index + 1].first_point : m_points.size();
        return {
            {m_points.data() + m_starts[index].first_point, m_points.data() + end},
            m_starts[index].is_closed
        };
    }

private:
    struct Start {
        size_t first_point;
        bool is_closed;
    };

    void CurveTo(Point p1, Point p2, Point p3, const Flattening& how);
    Point GetPen() const;

    std::vector<Point> m_points;
    std::vector<Start> m_starts;
    std::unique_ptr<agg::curve4_div> mp_curve;
};

}  // namespace vnx::PDF
