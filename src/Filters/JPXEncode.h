#pragma once

#include "Filters/FilterReader.h"
#include "Filters/MemoryFilter.h"

namespace vnx::Filters::JPX {

enum ColorModel { e_gray, e_gray_alpha, e_rgb, e_rgb_alpha, e_cmyk };

/// Reads `height` rows of `row_bytes` bytes of interleaved 8-bit samples and returns a lossless JP2 file,
/// in a filter that is still an output.
VNX_API std::unique_ptr<MemoryFilter> EncodeImage(FilterReader& reader, uint32_t width, uint32_t height,
                                                  size_t row_bytes, int color_model, int components);

}  // namespace vnx::Filters::JPX
