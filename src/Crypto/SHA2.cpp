#include "Crypto/SHA2.h"

#include <openssl/evp.h>

#include "Common/Exception.h"
#include "Crypto/OpenSSL.h"

namespace vnx::Common {
namespace {

template <size_t size>
std::array<uint8_t, size> Hash(const char* name, std::span<const uint8_t> data) {
    static const EVP_MD* const algorithm = [name] {  // looking it up costs more than a hash
        StartOpenSSL();
        return EVP_MD_fetch(nullptr, name, nullptr);
    }();
    std::array<uint8_t, size> digest;
    const bool is_hashed =
        algorithm && EVP_Digest(data.data(), data.size(), digest.data(), nullptr, algorithm, nullptr);
    VNX_CHECK(is_hashed, "SHA-2 is not available");
    return digest;
}

}  // namespace

std::array<uint8_t, 32> Sha256(std::span<const uint8_t> data) { return Hash<32>("SHA256", data); }
std::array<uint8_t, 48> Sha384(std::span<const uint8_t> data) { return Hash<48>("SHA384", data); }
std::array<uint8_t, 64> Sha512(std::span<const uint8_t> data) { return Hash<64>("SHA512", data); }

}  // namespace vnx::Common
