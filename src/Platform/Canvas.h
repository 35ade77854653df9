#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Common/CommonRect.h"
#include "Common/Export.h"
#include "Common/Matrix2D.h"
#include "Common/Point.h"

namespace vnx::Platform {

class Bitmap;

/// A surface for two-dimensional drawing. Every call brings the matrix from its own space to the canvas's, so the only
/// state is the clip. Text comes as outlines. What can't be drawn, such as a path without finite points, is left out.
class VNX_API Canvas {
public:
    /// 0xAARRGGBB, not premultiplied.
    using Color = uint32_t;

    enum FillRule { e_even_odd, e_winding };

    struct Path {
        /// A curve is cubic and takes three points; a close takes none.
        enum Segment : uint8_t { e_move, e_line, e_curve, e_close };

        static Path OfRect(const CommonRect& rect);
        void Add(Segment segment, std::initializer_list<Point> segment_points = {}) {
            segments.push_back(segment);
            points.insert(points.end(), segment_points);
        }
        void AddRect(const CommonRect& rect);
        void Clear() {
            segments.clear();
            points.clear();
        }

        std::vector<Segment> segments;
        std::vector<Point> points;
    };

    struct Pen {
        enum Cap { e_butt_cap, e_round_cap, e_square_cap };
        enum Join { e_miter_join, e_round_join, e_bevel_join };

        double width = 1;  ///< no line is drawn thinner than a pixel
        Cap cap = e_butt_cap;
        Join join = e_miter_join;
        double miter_limit = 10;
        std::span<const double> dashes = {};
        double dash_phase = 0;
    };

    virtual ~Canvas() = default;

    virtual void SetAntiAliasing(bool enabled) = 0;

    /// A clip narrows the one before, and lasts until the Restore of the last Save.
    virtual void Save() = 0;
    virtual void Restore() = 0;
    virtual void Clip(const Path& path, const Common::Matrix2D& matrix, FillRule rule) = 0;
    /// To what Stroke would paint.
    virtual void ClipToStroke(const Path& path, const Common::Matrix2D& matrix, const Pen& pen) = 0;
    /// In the canvas's own space; without area when nothing can be drawn.
    virtual CommonRect GetClipBounds() const = 0;

    virtual void Fill(const Path& path, const Common::Matrix2D& matrix, FillRule rule, Color color) = 0;
    virtual void Stroke(const Path& path, const Common::Matrix2D& matrix, const Pen& pen, Color color) = 0;
    /// Over the unit square, with the first row at y = 0.
    virtual void DrawBitmap(const Bitmap& bitmap, const Common::Matrix2D& matrix, bool interpolate) = 0;

    /// Tells that something had to be left out, since a canvas has no means for it.
    virtual void LeaveOut() {}
};

/// Saves a canvas's clip for as long as it lives.
class CanvasState {
public:
    explicit CanvasState(Canvas& canvas) : m_canvas(canvas) { canvas.Save(); }
    CanvasState(const CanvasState&) = delete;
    ~CanvasState() { m_canvas.Restore(); }

private:
    Canvas& m_canvas;
};

}  // namespace vnx::Platform
