#pragma once

#include <cstddef>
#include <cstdint>

// The buffers that pages are drawn into, and what becomes of them afterwards.
namespace vnx::PDF {

enum PixelConversion {
    e_bgra_to_rgba,
    e_bgra_to_rgb,
    e_bgra_to_bgr,
    e_bgra_to_gray,
    e_bgra_to_gray_alpha,
    e_bgra_to_printer_gray,  ///< Rounded once instead of for each colour.
    e_cmyka_to_cmyk,
};

/// Converts all rows, none of which grows, and clears what pads them. Returns the new stride, a multiple of
/// `alignment`.
size_t ConvertInPlace(uint8_t* pixels, size_t width, size_t rows, size_t stride, PixelConversion conversion,
                      size_t alignment = 4);

/// Of BGRA pixels; alpha stays.
void InvertColors(uint8_t* pixels, int count);

/// A length rounded down, unless it misses a whole number by no more than the error of its calculation. 0 for NaN.
int CountWholePixels(double length);

/// A multiple of 4. Throws "Bad image dimensions" for a buffer that is empty, and as a `BadAllocException` for one that
/// is too large.
size_t GetBufferStride(int width, int height, int pixel_size);

}  // namespace vnx::PDF
