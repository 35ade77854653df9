#include <gtest/gtest.h>

#include "Crypto/AES.h"
#include "Support/Expect.h"
#include "Support/Hex.h"

namespace vnx::Common {
namespace {

using Test::FromHex;
using Test::ToHex;

TEST(AesCbc, ChainsBlocksAcrossCalls) {
    const std::vector<uint8_t> key = FromHex("2b7e151628aed2a6abf7158809cf4f3c");
    const AesBlock iv = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
    const std::string plain = "6bc1bee22e409f96e93d7e117393172aae2d8a571e03ac9c9eb76fac45af8e51";
    std::vector<uint8_t> data = FromHex(plain);

    AesCbc encryption(AesCbc::e_encrypt, key, iv);
    encryption.Process(std::span(data).first(16));
    encryption.Process(std::span(data).last(16));
    EXPECT_EQ(ToHex(data), "7649abac8119b246cee98e9b12e9197d5086cb9b507219ee95db113a917678b2");

    AesCbc decryption(AesCbc::e_decrypt, key, iv);
    EXPECT_FAILS(decryption.Process(std::span(data).first(17)), "whole blocks");
    decryption.Process(data);
    EXPECT_EQ(ToHex(data), plain);
}

}  // namespace
}  // namespace vnx::Common
