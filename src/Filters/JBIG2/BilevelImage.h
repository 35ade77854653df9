#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace vnx::Filters {

/// One byte for each pixel: 1 is black, 0 white. Images order by their height, then by their width.
struct BilevelImage {
    BilevelImage(int columns, int rows) : height(rows), width(columns), pixels(static_cast<size_t>(columns) * rows) {}

    uint8_t* Row(int y) { return &pixels[static_cast<size_t>(y) * width]; }
    const uint8_t* Row(int y) const { return &pixels[static_cast<size_t>(y) * width]; }
    auto operator<=>(const BilevelImage&) const = default;

    int height, width;
    std::vector<uint8_t> pixels;
};

}  // namespace vnx::Filters
