#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace vnx::Common {

/// A position in an RC4 key stream.
struct RC4State {
    uint8_t i, j;
    uint8_t permutation[256];
};

/// Starts the key stream of `key` (1 to 256 bytes).
void RC4Init(RC4State& state, std::span<const uint8_t> key);

/// Encrypts or decrypts the next `length` bytes. `output` may be `input`.
void RC4Crypt(RC4State& state, const uint8_t* input, uint8_t* output, size_t length);

/// Encrypts or decrypts a whole message in place.
void RC4Crypt(std::span<const uint8_t> key, std::span<uint8_t> message);

}  // namespace vnx::Common
