#pragma once

#include <cstddef>
#include <cstdint>

namespace vnx::PDF {

/// A band of rows of pixels with 8 bits for each channel. It owns nothing.
struct ImageSlice {
    uint8_t* Row(int y) const { return data + y * stride; }
    size_t GetRowBytes() const { return static_cast<size_t>(width) * channels; }

    uint8_t* data = nullptr;
    size_t stride = 0;
    int width = 0, rows = 0, channels = 0;
};

/// How many pixels remain of `size` at a mip level: each level halves the one before, rounding up.
constexpr int SizeAtLevel(int size, int level) { return static_cast<int>((size + (int64_t{1} << level) - 1) >> level); }

}  // namespace vnx::PDF
