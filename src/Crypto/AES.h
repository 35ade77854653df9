#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

struct evp_cipher_ctx_st;

namespace vnx::Common {

constexpr size_t e_aes_block_size = 16;
using AesBlock = std::array<uint8_t, e_aes_block_size>;

/// How many bytes, each of that value, fill a message of `length` bytes up to whole blocks: 1 to 16.
constexpr uint8_t GetAesPaddingFor(uint64_t length) { return e_aes_block_size - length % e_aes_block_size; }

/// How many of the decrypted bytes are padding; 0 when the last one can't be their count.
constexpr size_t FindAesPadding(std::span<const uint8_t> blocks) {
    return !blocks.empty() && blocks.back() <= e_aes_block_size ? blocks.back() : 0;
}

/// AES in cipher block chaining mode, over whole blocks: padding and the choice of the IV are the caller's.
class AesCbc {
public:
    enum Direction { e_decrypt, e_encrypt };

    /// `key` has 16 or 32 bytes.
    AesCbc(Direction direction, std::span<const uint8_t> key, const AesBlock& iv);

    /// Continues the chain with `length` bytes, a multiple of 16. `output` may be `input`.
    void Process(const uint8_t* input, uint8_t* output, size_t length);
    void Process(std::span<uint8_t> blocks) { Process(blocks.data(), blocks.data(), blocks.size()); }

private:
    std::unique_ptr<evp_cipher_ctx_st, void (*)(evp_cipher_ctx_st*)> mp_context;
};

}  // namespace vnx::Common
