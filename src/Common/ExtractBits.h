#pragma once

#include <cstddef>
#include <cstdint>

namespace vnx::Common {

/// The number of `width` bits (1 to 32) that begins `bit_offset` bits into `data`, most significant bit first.
/// Touches only the bytes that hold it.
inline uint32_t ExtractBits(const uint8_t* data, size_t bit_offset, int width) {
    const size_t end = bit_offset + width;
    uint64_t bits = 0;
    for (size_t i = bit_offset / 8; i < (end + 7) / 8; ++i)
        bits = bits << 8 | data[i];
    return (bits >> (-end & 7)) & ((uint64_t{1} << width) - 1);
}

}  // namespace vnx::Common
