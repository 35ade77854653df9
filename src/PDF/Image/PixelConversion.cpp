#include "PDF/Image/PixelConversion.h"

#include <algorithm>
#include <cstring>

#include "Common/Fractions.h"
#include "Common/Limits.h"
#include "Common/Numeric.h"

namespace vnx::PDF {
namespace {

// Pixels travel as little-endian words: blue is the lowest byte.

constexpr uint32_t Blue(uint32_t pixel) { return pixel & 0xFF; }
constexpr uint32_t Green(uint32_t pixel) { return pixel >> 8 & 0xFF; }
constexpr uint32_t Red(uint32_t pixel) { return pixel >> 16 & 0xFF; }

constexpr uint32_t Keep(uint32_t pixel) { return pixel; }
constexpr uint32_t Invert(uint32_t pixel) { return pixel ^ 0x00FFFFFF; }
constexpr uint32_t ToRGB(uint32_t pixel) { return __builtin_bswap32(pixel) >> 8; }
constexpr uint32_t ToRGBA(uint32_t pixel) { return (pixel & 0xFF00FF00) | Blue(pixel) << 16 | Red(pixel); }
constexpr uint32_t ToGray(uint32_t pixel) {
    return Div255(29 * Blue(pixel)) + Div255(150 * Green(pixel)) + Div255(76 * Red(pixel));
}
constexpr uint32_t ToGrayAlpha(uint32_t pixel) { return ToGray(pixel) | pixel >> 24 << 8; }
constexpr uint32_t ToPrinterGray(uint32_t pixel) { return Luminance(Red(pixel), Green(pixel), Blue(pixel)); }

constexpr size_t RoundUp(size_t size, size_t alignment) { return (size + alignment - 1) / alignment * alignment; }

/// `out` may be `in`, or lie before it.
template <size_t in_size, size_t out_size, uint32_t (*convert)(uint32_t)>
void ConvertRow(const uint8_t* in, uint8_t* out, size_t width) {
    // For three bytes one store of four is faster; the next pixel overwrites the surplus.
    constexpr size_t e_stored = out_size == 3 ? 4 : out_size;
#pragma GCC unroll 8
    for (size_t x = 0; x < width; ++x, in += in_size, out += out_size) {
        uint32_t pixel;
        std::memcpy(&pixel, in, sizeof pixel);
        pixel = convert(pixel);
        std::memcpy(out, &pixel, e_stored);
    }
}

/// By `PixelConversion`.
constexpr struct {
    void (*convert_row)(const uint8_t* in, uint8_t* out, size_t width);
    size_t pixel_size;
} conversions[] = {
    {ConvertRow<4, 4, ToRGBA>,        4},
    {ConvertRow<4, 3, ToRGB>,         3},
    {ConvertRow<4, 3, Keep>,          3},
    {ConvertRow<4, 1, ToGray>,        1},
    {ConvertRow<4, 2, ToGrayAlpha>,   2},
    {ConvertRow<4, 1, ToPrinterGray>, 1},
    {ConvertRow<5, 4, Keep>,          4},
};

}  // namespace

size_t ConvertInPlace(uint8_t* pixels, size_t width, size_t rows, size_t stride, PixelConversion conversion,
                      size_t alignment) {
    const size_t row_size = conversions[conversion].pixel_size * width;
    const size_t new_stride = RoundUp(row_size, alignment);
    for (size_t y = 0; y < rows; ++y) {
        uint8_t* row = pixels + y * new_stride;
        conversions[conversion].convert_row(pixels + y * stride, row, width);
        std::fill(row + row_size, row + new_stride, 0);
    }
    return new_stride;
}

void InvertColors(uint8_t* pixels, int count) { ConvertRow<4, 4, Invert>(pixels, pixels, count); }

int CountWholePixels(double length) { return std::max(Common::SaturateCast<int>(length * (1 + 1e-12)), 0); }

size_t GetBufferStride(int width, int height, int pixel_size) {
    VNX_CHECK(width > 0 && height > 0, "Bad image dimensions");
    const size_t stride = RoundUp(Common::CheckedProduct(width, pixel_size), 4);
    VNX_CHECK_AS(
        Common::BadAllocException,
        stride <= INT32_MAX && Common::CheckedProduct(stride, height) <= Common::Limits::e_max_page_bitmap_bytes,
        "Bad image dimensions");
    return stride;
}

}  // namespace vnx::PDF
