#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vnx::Common {

/// Scales interleaved samples by `scale`, but never below 5 pixels in a direction. `width`, `height` and `bpc`
/// become those of `output`, whose rows are padded to whole bytes; 2, 4 and 16 bits come back as 8.
void ImageResample(const uint8_t* samples, uint32_t& width, uint32_t& height, size_t stride, uint32_t components,
                   uint32_t& bpc, double scale, std::vector<uint8_t>& output);

}  // namespace vnx::Common
