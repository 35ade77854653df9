#pragma once

#include <cstddef>
#include <cstdint>

/// Samples as the rows of images hold them: of 1, 2, 4, 8 or 16 bits, the most significant bit first.
namespace vnx::Common {

constexpr bool IsSampleDepth(int64_t bits) { return bits == 1 || bits == 2 || bits == 4 || bits == 8 || bits == 16; }

constexpr size_t PackedSize(size_t samples, size_t bits) { return (samples * bits + 7) / 8; }

/// `position` counts bits from the start of the row.
constexpr uint16_t ReadSampleBits(const uint8_t* row, uint64_t position, uint64_t bits) {
    const uint8_t* const byte = row + position / 8;
    if (bits > 8)
        return static_cast<uint16_t>(byte[0] << 8 | byte[1]);
    return static_cast<uint16_t>(*byte >> (8 - bits - position % 8) & ((1 << bits) - 1));
}

constexpr void WriteSampleBits(uint8_t* row, uint64_t position, uint64_t bits, unsigned value) {
    uint8_t* const byte = row + position / 8;
    if (bits > 8) {
        byte[0] = static_cast<uint8_t>(value >> 8);
        byte[1] = static_cast<uint8_t>(value);
        return;
    }
    const uint64_t shift = 8 - bits - position % 8;
    const unsigned mask = ((1 << bits) - 1) << shift;
    *byte = static_cast<uint8_t>((*byte & ~mask) | (value << shift & mask));
}

}  // namespace vnx::Common
