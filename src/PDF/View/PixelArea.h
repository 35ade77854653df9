#pragma once

#include <span>
#include <vector>

#include "PDF/Geometry/PixelBox.h"

namespace vnx::PDF {

/// Pixels of a view, as boxes that don't overlap.
class PixelArea {
public:
    PixelArea() = default;
    explicit PixelArea(const PixelBox& box) { Add(box); }

    bool IsEmpty() const { return m_boxes.empty(); }
    std::span<const PixelBox> GetBoxes() const { return m_boxes; }

    void Add(const PixelBox& box);
    void Remove(const PixelBox& box);
    /// Moves it, and drops what leaves the limits.
    void Shift(int dx, int dy, const PixelBox& limits);

private:
    std::vector<PixelBox> m_boxes;
};

}  // namespace vnx::PDF
