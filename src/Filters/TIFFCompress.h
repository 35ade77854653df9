#pragma once

#include <cstdint>

#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"

struct tiff;

namespace vnx::Filters::TIF {

enum ColorModel { e_gray, e_gray_alpha, e_rgb, e_rgb_alpha, e_cmyk, e_palette };

/// Reads `height` rows of `row_bytes` bytes, writes a TIFF file and flushes the chain of `out`, which must be able
/// to seek. `palette` holds 256 RGB triples. `dpi`: 0 for none.
VNX_API void TIFFCompress(FilterWriter& out, FilterReader& in, uint32_t height, uint32_t width, int32_t row_bytes,
                          uint32_t color_model, uint32_t bits_per_sample, const uint8_t* palette = nullptr,
                          double dpi = 0);

/// Sets the tags of one page of a file with several.
void TIFFSetupPage(tiff* tif, int page, int page_count, uint32_t width, uint32_t height, uint32_t color_model,
                   uint32_t bits_per_sample, const uint8_t* palette, double dpi);
/// Writes the rows of the current page. The library may change them on the way.
void TIFFWriteRows(tiff* tif, uint8_t* buffer, uint32_t rows, ptrdiff_t stride);

}  // namespace vnx::Filters::TIF
