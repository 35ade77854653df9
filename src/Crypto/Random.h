#pragma once

#include <array>

#include "Platform/Process.h"

namespace vnx::Common {

using Platform::FillRandom;

/// Good enough for keys. The host's `rand()` is left alone.
template <size_t size>
std::array<uint8_t, size> RandomBytes() {
    std::array<uint8_t, size> bytes;
    FillRandom(bytes);
    return bytes;
}

}  // namespace vnx::Common
