#pragma once

#include <algorithm>
#include <cstddef>

namespace vnx::PDF {

/// The device pixels x1 <= x < x2, y1 <= y < y2.
struct PixelBox {
    int x1 = 0, y1 = 0, x2 = 0, y2 = 0;

    int Width() const { return x2 - x1; }
    int Height() const { return y2 - y1; }
    bool IsEmpty() const { return x2 <= x1 || y2 <= y1; }
    size_t Area() const { return IsEmpty() ? 0 : static_cast<size_t>(Width()) * static_cast<size_t>(Height()); }

    bool Contains(int x, int y) const { return x >= x1 && x < x2 && y >= y1 && y < y2; }
    bool Contains(const PixelBox& b) const { return b.x1 >= x1 && b.x2 <= x2 && b.y1 >= y1 && b.y2 <= y2; }

    /// The place of a pixel in an array with one entry for each pixel of the box.
    size_t IndexOf(int x, int y) const { return static_cast<size_t>(y - y1) * Width() + (x - x1); }

    /// All zeros when the boxes share no pixel.
    PixelBox Intersection(const PixelBox& b) const {
        const PixelBox r{std::max(x1, b.x1), std::max(y1, b.y1), std::min(x2, b.x2), std::min(y2, b.y2)};
        return r.IsEmpty() ? PixelBox{} : r;
    }
    PixelBox Union(const PixelBox& b) const {
        if (IsEmpty() || b.IsEmpty())
            return IsEmpty() ? b : *this;
        return {std::min(x1, b.x1), std::min(y1, b.y1), std::max(x2, b.x2), std::max(y2, b.y2)};
    }

    bool operator==(const PixelBox&) const = default;
};

}  // namespace vnx::PDF
