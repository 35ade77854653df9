#pragma once

#include <agg_math_stroke.h>

#include <functional>

#include "PDF/Geometry/CapStroker.h"

namespace vnx::PDF {

/// Makes the polygons around lines. By the non-zero rule they cover all that the pen touches.
class LineOutliner {
public:
    using Cap = CapStroker::Cap;
    /// Gets each polygon in one part or several.
    using PolygonUser = std::function<void(std::span<const Point> part, bool begins_polygon)>;

    /// `to_pen` leads to the space of the polygons, in which the pen is round.
    /// A line without length is taken to run upward.
    void Outline(const Polylines::Line& line, const Common::Matrix2D& to_pen, Cap first, Cap last,
                 const PolygonUser& use);

private:
    using Vertex = agg::vertex_dist;

    struct Polygon {
        using value_type = Point;
        void remove_all() {}  // the library does so at each corner
        void add(const Point& point) { points.push_back(point); }

        std::vector<Point> points;
    };

    void ReadLine(const Polylines::Line& line, const Common::Matrix2D& to_pen);
    void AddCorner(size_t index, bool is_way_back);
    void FindTightBends();
    void AddCap(Cap cap, const Vertex& end, const Vertex& inward, double distance);
    void PassOn(const PolygonUser& use, bool ends_polygon);

    std::vector<Vertex> m_vertices;  ///< each with the distance to the next one
    std::vector<bool> m_is_tight;    ///< for each vertex; empty until it matters
    bool m_is_closed = false;
    Polygon m_polygon;  ///< what has not been passed on
    bool m_is_polygon_begun = false;

public:
    agg::math_stroke<Polygon> pen;
};

}  // namespace vnx::PDF
