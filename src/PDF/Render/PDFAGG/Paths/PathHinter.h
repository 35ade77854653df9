#pragma once

#include "PDF/Render/PDFAGG/Paths/PathAnalyser.h"
#include "PDF/Render/PDFAGG/Paths/SnapMemory.h"

namespace vnx::PDF {

/// Moves device geometry a little, so that edges along the pixel grid land on it, thin rectangles cover whole pixels
/// and shapes that abut leave no seam. It works in fixed point, 512 units to the pixel.
class PathHinter {
public:
    enum Kind { e_rectangle = 1, e_polygon = 3, e_curved = 7 };

    PathHinter() { BeginPage(); }

    /// Forgets all snaps and clip boxes.
    void BeginPage();

    /// These return whether there is a hinted path; where there is none, the path is drawn as it is.
    bool HintFill(const PathView& path, const Common::Matrix2D& mtx, bool is_winding);
    bool HintClip(const PathView& path, const Common::Matrix2D& mtx, bool is_winding);
    bool HintStroke(const PathView& path, const Common::Matrix2D& mtx, double device_width);

    /// Snaps the corners of a page, a form or an image like a clip rectangle, and narrows the top clip box to them.
    void SnapCorners(Quad& corners);

    /// In step with the clip stack: edges of a clip that come near the enclosing clip are pulled onto it.
    void PushClipBox();
    void PopClipBox();

    /// The results of the last hint, in device pixels.
    PathView GetHintedPath() const { return {m_analyser.GetPath().operators, m_hinted_points}; }
    Kind GetKind() const { return m_kind; }
    double GetWidth() const { return m_width; }
    const CommonRect& GetBBox() const { return m_box; }

    /// The same path unsnapped; also there when nothing was hinted.
    PathView GetDevicePath() const { return m_analyser.GetPath(); }

private:
    using Units = std::array<int32_t, 2>;  // x and y, so that one loop serves both axes
    struct Box {
        Units low, high;
    };
    struct Cursor {
        size_t op = 0, point = 0;
    };

    bool Hint(const PathView& path, const Common::Matrix2D& mtx, bool is_winding);
    bool LoadPoints(std::span<const double> points);
    void StorePoints(std::span<double> points) const;

    bool SnapSubpaths(std::span<const uint8_t> operators, bool snap_edges);
    bool SnapRectangle(std::span<const uint8_t> operators, Cursor& cursor);
    bool SnapPolygon(std::span<const uint8_t> operators, Cursor& cursor, bool snap_edges);
    void PullOntoClipBox(Box& box) const;

    bool AgreeWithMemory();
    bool AgreePoint(size_t index);
    void AgreeRectangle(size_t first);
    std::optional<int32_t> Resolve(int axis, int32_t unsnapped, int32_t snapped);
    void NarrowClipBox();

    Box GetUnsnappedRectangle(size_t first) const;
    void SetRectangle(size_t first, const Box& box);

    PathAnalyser m_analyser;
    std::vector<Units> m_points, m_unsnapped;
    std::vector<size_t> m_rectangles, m_unresolved;  // indices of points
    std::vector<double> m_hinted_points;
    CommonRect m_box;
    Kind m_kind = e_polygon;
    double m_width = 0;
    bool m_is_clip = false;

    std::vector<Box> m_clip_boxes;
    SnapMemory m_memory[2];
};

}  // namespace vnx::PDF
