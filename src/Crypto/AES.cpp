#include "Crypto/AES.h"

#include <openssl/evp.h>

#include <algorithm>

#include "Common/Exception.h"
#include "Crypto/OpenSSL.h"

namespace vnx::Common {
namespace {

const EVP_CIPHER* GetCipher(size_t key_length) {
    VNX_CHECK(key_length == 16 || key_length == 32, "Invalid key length for AES encryption.");
    // Fetched once: looking a cipher up costs more than encrypting a string.
    const auto fetch = [](const char* name) {
        StartOpenSSL();
        return EVP_CIPHER_fetch(nullptr, name, nullptr);
    };
    static const EVP_CIPHER* const aes_128 = fetch("AES-128-CBC");
    static const EVP_CIPHER* const aes_256 = fetch("AES-256-CBC");
    return key_length == 16 ? aes_128 : aes_256;
}

}  // namespace

AesCbc::AesCbc(Direction direction, std::span<const uint8_t> key, const AesBlock& iv)
    : mp_context(EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free) {
    const EVP_CIPHER* cipher = GetCipher(key.size());
    const bool is_ready =
        mp_context && cipher &&
        EVP_CipherInit_ex2(mp_context.get(), cipher, key.data(), iv.data(), direction == e_encrypt, nullptr) &&
        EVP_CIPHER_CTX_set_padding(mp_context.get(), 0);
    VNX_CHECK(is_ready, "AES is not available");
}

void AesCbc::Process(const uint8_t* input, uint8_t* output, size_t length) {
    VNX_CHECK(length % e_aes_block_size == 0, "AES works on whole blocks");
    constexpr size_t e_max_piece = 1 << 30;  // the library counts in int
    for (size_t done = 0; done < length; done += e_max_piece) {
        int size = static_cast<int>(std::min(length - done, e_max_piece));
        const bool is_processed = EVP_CipherUpdate(mp_context.get(), output + done, &size, input + done, size);
        VNX_CHECK(is_processed, "AES failed");
    }
}

}  // namespace vnx::Common
