#pragma once

#include <map>
#include <vector>

#include "PDF/Geometry/PixelBox.h"

namespace vnx::PDF {

/// Pixels of a canvas, which may be larger than any buffer: x1 <= x < x2, y1 <= y < y2.
struct CanvasBox {
    int64_t x1 = 0, y1 = 0, x2 = 0, y2 = 0;

    int64_t Width() const { return x2 - x1; }
    int64_t Height() const { return y2 - y1; }
    bool IsEmpty() const { return x2 <= x1 || y2 <= y1; }
    double Area() const { return IsEmpty() ? 0 : static_cast<double>(Width()) * static_cast<double>(Height()); }

    CanvasBox Shifted(int64_t dx, int64_t dy) const { return {x1 + dx, y1 + dy, x2 + dx, y2 + dy}; }
    CanvasBox Intersection(const CanvasBox& b) const {
        return {std::max(x1, b.x1), std::max(y1, b.y1), std::min(x2, b.x2), std::min(y2, b.y2)};
    }
    CanvasBox Union(const CanvasBox& b) const {
        if (IsEmpty() || b.IsEmpty())
            return IsEmpty() ? b : *this;
        return {std::min(x1, b.x1), std::min(y1, b.y1), std::max(x2, b.x2), std::max(y2, b.y2)};
    }
    /// In a buffer that begins at the corner of `area`.
    PixelBox GetPixelsIn(const CanvasBox& area) const {
        const CanvasBox box = Shifted(-area.x1, -area.y1);
        return {static_cast<int>(box.x1), static_cast<int>(box.y1), static_cast<int>(box.x2), static_cast<int>(box.y2)};
    }

    bool operator==(const CanvasBox&) const = default;
};

/// One square of a canvas.
struct TileInfo {
    std::vector<uint8_t> pixels;  ///< Empty while the host holds them.
    bool is_complete = false;     ///< It was drawn to the end, though the page may have changed since.
    bool is_ready = false;        ///< It shows the page as it is.
};

/// The tiles of one canvas, numbered row by row.
class TileGrid {
public:
    /// Tiles that were drawn for another one are of no use.
    struct Shape {
        double zoom = 1;
        double x = 0, y = 0;            ///< The point of the canvas at the first pixel.
        int64_t width = 0, height = 0;  ///< Of the canvas, in pixels.
        int tile_size = 1;

        bool operator==(const Shape&) const = default;
    };

    explicit TileGrid(const Shape& shape) : m_shape(shape) {}

    const Shape& GetShape() const { return m_shape; }
    int64_t GetColumnCount() const { return (m_shape.width + m_shape.tile_size - 1) / m_shape.tile_size; }
    int64_t GetRowCount() const { return (m_shape.height + m_shape.tile_size - 1) / m_shape.tile_size; }

    CanvasBox GetBox(int64_t id) const;
    std::vector<int64_t> GetTilesIn(const CanvasBox& box) const;
    /// Of these, those that are not ready.
    std::vector<int64_t> GetMissing(const CanvasBox& box) const;
    /// What the ready tiles cover of a box, provided that this is a rectangle. Else it is empty.
    CanvasBox GetReadyPart(const CanvasBox& box) const;
    bool IsReady(int64_t id) const;

    std::map<int64_t, TileInfo> tiles;

private:
    Shape m_shape;
};

}  // namespace vnx::PDF
