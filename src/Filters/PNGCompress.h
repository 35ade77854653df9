#pragma once

#include <cstdint>

#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"

namespace vnx::Filters::PNG {

enum ColorModel { e_gray, e_gray_alpha, e_rgb, e_rgb_alpha, e_palette };

/// Reads `height` rows of `row_bytes` bytes, writes a PNG file and flushes the chain of `out`.
/// `palette` holds `palette_entries` RGB triples and `alpha_table`, if given, as many opacities. `dpi`: 0 for none.
VNX_API void PNGCompress(FilterWriter& out, FilterReader& in, uint32_t height, uint32_t width, int32_t row_bytes,
                         uint32_t color_model, uint32_t bits_per_component, const uint8_t* palette = nullptr,
                         double dpi = 0, const uint8_t* alpha_table = nullptr, uint32_t palette_entries = 256);

/// The two palette entries and opacities that show a stencil mask in `color` (RGB; null for black).
/// It paints index 0, or 1 when `inverted`. With `alpha_only` it is white, and as opaque as the colour is light.
VNX_API void MakeMaskPalette(uint8_t alpha_table[2], uint8_t palette[6], const uint8_t* color, bool inverted,
                             bool alpha_only);

}  // namespace vnx::Filters::PNG
