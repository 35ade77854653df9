#pragma once

#include <cstdint>
#include <vector>

namespace vnx::PDF {

/// A picture on its way into or out of a persistent cache.
struct CachedBitmap {
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t stride = 0;
    uint32_t bytes_per_pixel = 0;
    bool is_compressed = false;
    std::vector<uint8_t> data;  ///< Empty: there is no picture.

    bool operator==(const CachedBitmap&) const = default;

    /// Whether the sizes fit each other and the limit for images.
    bool HasSoundSize() const;
    uint64_t GetPixelBytes() const { return uint64_t{stride} * height; }
};

}  // namespace vnx::PDF
