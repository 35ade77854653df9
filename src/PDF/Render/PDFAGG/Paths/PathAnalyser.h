#pragma once

#include <vector>

#include "PDF/Geometry/DeviceGeometry.h"

namespace vnx::PDF {

/// Brings a path into device pixels and a normal form for the hinter, and scores how much it looks like a glyph
/// (many short pieces: high) rather than a rule or a box (low).
class PathAnalyser {
public:
    /// Rectangles become four corners and a close. Unless `keep_open` (strokes), idle moves and closing lines are
    /// dropped and the last subpath is closed. Returns whether any point is left.
    bool Analyse(const PathView& path, const Common::Matrix2D& mtx, bool keep_open);

    PathView GetPath() const { return {m_operators, m_points}; }
    /// Around the points on the path; control points don't count.
    const CommonRect& GetBox() const { return m_stats.box; }
    unsigned GetSubpathCount() const { return m_subpath_count; }
    /// Not a number for a path without extent, so that it is never "too complex".
    double GetScore() const { return m_score; }

private:
    struct Statistics {
        bool has_point = false;
        double last_x = 0, last_y = 0;
        double total_length = 0, weighted_length = 0;
        double short_segment_factor = 0, longest_back_segment = 0;
        CommonRect box;

        void Add(double x, double y, int weight);
        double GetComplexity() const;
    };

    void MoveTo(const double* point, bool is_idle);
    void LineTo(const double* point, bool is_closing);
    void CurveTo(uint8_t op, const double* points, int count, bool is_closing);
    void Rectangle(const double* rect);
    void Close();
    void Emit(double x, double y, int weight);
    bool IsAfterSegment() const;
    bool IsAfterClose() const;

    Common::Matrix2D m_mtx;
    Statistics m_stats;
    std::vector<uint8_t> m_operators;
    std::vector<double> m_points;
    double m_start_x = 0, m_start_y = 0;
    unsigned m_subpath_count = 0;
    double m_score = 0;
};

}  // namespace vnx::PDF
