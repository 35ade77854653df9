#pragma once

#include <cstddef>
#include <cstdint>

#include "PDF/Geometry/PixelBox.h"

namespace vnx::PDF {

/// A view of rows of 8-bit pixels that lie over `box` of the device. It owns nothing.
/// The buffer of a group or a mask covers only a part of the page, so `box` need not begin at (0, 0).
struct PixelBuffer {
    uint8_t* first_row = nullptr;
    /// From one row to the next: negative when the first row is the last in memory, 0 when all rows share one, as they
    /// can where only coverage counts.
    ptrdiff_t stride = 0;
    PixelBox box;
    int components = 0;  ///< bytes per pixel, alpha included

    /// A caller's buffer, given by its lowest address. A stride of 0 stands for rows without padding.
    static PixelBuffer Over(uint8_t* memory, int width, int height, ptrdiff_t stride, int components) {
        if (stride == 0)
            stride = static_cast<ptrdiff_t>(width) * components;
        const bool is_bottom_up = memory && stride < 0 && height > 0;
        return {
            is_bottom_up ? memory - (height - 1) * stride : memory, stride, PixelBox{0, 0, width, height},
                        components
        };
    }

    uint8_t* At(int x, int y) const {
        return first_row + (y - box.y1) * stride + static_cast<ptrdiff_t>(x - box.x1) * components;
    }
    explicit operator bool() const { return first_row != nullptr; }
    bool operator==(const PixelBuffer&) const = default;
};

/// A soft mask in device pixels: one byte for each pixel of a box, and one value for all the rest of the plane.
struct MaskView {
    PixelBuffer bytes;  ///< one component; may be empty
    uint8_t outside = 0;

    uint8_t At(int x, int y) const { return bytes.box.Contains(x, y) ? *bytes.At(x, y) : outside; }

    /// Multiplies `length` values, the first of which lies at (x, y), by the mask.
    void ScaleRow(uint8_t* values, int x, int y, int length) const;
};

}  // namespace vnx::PDF
