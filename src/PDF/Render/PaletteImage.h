#pragma once

#include <array>
#include <vector>

#include "Common/PixHandle.h"
#include "PDF/PDFDraw.h"

namespace vnx::PDF {

/// A picture of at most 256 colours.
struct PaletteImage {
    std::vector<uint8_t> indices;            ///< Rows without padding.
    std::array<uint8_t, 3 * 256> palette{};  ///< Red, green, blue; zeros after the last colour.
    int color_count = 0;
};

// Each takes opaque BGRA pixels.

PaletteImage QuantizeQuickly(const PDFDraw::BitmapInfo& bitmap, bool dither);
PaletteImage QuantizeByMedianCut(const PDFDraw::BitmapInfo& bitmap);
/// In a build without libimagequant, the same as `QuantizeQuickly`.
PaletteImage QuantizeFinely(const PDFDraw::BitmapInfo& bitmap);

}  // namespace vnx::PDF
