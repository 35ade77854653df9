#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "Common/Export.h"

/// Conversions of drawn pixels (B, G, R, A) into what others write out. All work in place, as `ConvertInPlace` does.
namespace vnx::PDF {

class Function;

// Rows of these three are padded to 4 bytes.
VNX_API void BGRAToGray8(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride);
VNX_API void BGRAToBGR24(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride);
VNX_API void ConvertBGRAToRGB(uint8_t* pixels, size_t width, size_t rows);

// Black, with the luminosity as alpha: 0 for a transparent pixel, else passed through `transfer` if there is one.
VNX_API void LuminosityToGrayAlpha(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride,
                                   const Function* transfer);
VNX_API void LuminosityToBGRA(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride,
                              const Function* transfer);

/// From premultiplied B, G, R, A to plain R, G, B, A.
VNX_API void UnpremultiplyBGRA(uint8_t* pixels, size_t rows, size_t stride);

}  // namespace vnx::PDF
