#pragma once

#include <cstdint>

#include "Filters/FilterReader.h"

namespace vnx::Filters::JPEG {

enum ColorModel { e_gray, e_rgb, e_cmyk };

/// Reads `height` rows of `row_bytes` bytes, writes a JPEG file and flushes the chain of `out`.
/// `quality`: 1 to 100, or negative for 75. `dpi`: 0 for none.
VNX_API void JPEGCompress(Filter& out, FilterReader& in, uint32_t height, uint32_t width, int32_t row_bytes,
                          uint32_t color_model, int quality = -1, double dpi = 0, bool progressive = false);

}  // namespace vnx::Filters::JPEG
