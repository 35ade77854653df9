#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace vnx::Common {

/// Bytes good enough for keys. The host's `rand()` is left alone.
void FillRandom(std::span<uint8_t> bytes);

template <size_t size>
std::array<uint8_t, size> RandomBytes() {
    std::array<uint8_t, size> bytes;
    FillRandom(bytes);
    return bytes;
}

}  // namespace vnx::Common
