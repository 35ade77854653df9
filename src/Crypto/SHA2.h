#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace vnx::Common {

// The hash functions of FIPS 180-4.
std::array<uint8_t, 32> Sha256(std::span<const uint8_t> data);
std::array<uint8_t, 48> Sha384(std::span<const uint8_t> data);
std::array<uint8_t, 64> Sha512(std::span<const uint8_t> data);

}  // namespace vnx::Common
