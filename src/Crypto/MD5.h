#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace vnx::Common {

using MD5Digest = std::array<uint8_t, 16>;

/// The message digest of RFC 1321.
MD5Digest MD5(std::span<const uint8_t> data);

}  // namespace vnx::Common
