#pragma once

#include <cstdint>

namespace vnx::PDF {

/// How pictures are written beside or into web pages. Each setting names the key that dictionaries have for it.
struct ImageOptions {
    bool prefers_jpeg = true;         ///< PREFER_JPEG
    int jpeg_quality = -1;            ///< JPEG_QUALITY, up to 100; -1 leaves it to the encoder
    uint64_t max_pixels = 2'000'000;  ///< MAX_IMAGE_PIXELS; it wins over a resolution, from A4 at 150 on
};

}  // namespace vnx::PDF
