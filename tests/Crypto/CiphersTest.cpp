#include "Crypto/AES.h"
#include "Crypto/MD5.h"
#include "Crypto/RC4.h"
#include "Crypto/SHA2.h"
#include "Support/Expect.h"
#include "Support/Files.h"

namespace vnx::Common {
namespace {

using Test::AsBytes;

std::string ToHex(std::span<const uint8_t> bytes) {
    std::string text;
    for (const uint8_t byte : bytes)
        text += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    return text;
}

std::vector<uint8_t> FromHex(const std::string& text) {
    std::vector<uint8_t> bytes;
    for (size_t i = 0; i < text.size(); i += 2)
        bytes.push_back(static_cast<uint8_t>(std::stoi(text.substr(i, 2), nullptr, 16)));
    return bytes;
}

TEST(MD5, GivesThePublishedDigests) {
    const struct {
        const char *what, *message, *digest;
    } cases[] = {
  // clang-format off
        {"nothing", "", "d41d8cd98f00b204e9800998ecf8427e"},
        {"one block", "abc", "900150983cd24fb0d6963f7d28e17f72"},
        {"no room for the length", "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789",
         "d174ab98d277d9f5a5611c2c9f419d9f"},
        {"two blocks", "12345678901234567890123456789012345678901234567890123456789012345678901234567890",
         "57edf4a22be3c955ac49da2e2107b67a"},
  // clang-format on
    };
    for (const auto& c : cases)
        EXPECT_EQ(ToHex(MD5(AsBytes(c.message))), c.digest) << c.what;
}

TEST(RC4, GoesOnWhereItStopped) {
    RC4State state;
    RC4Init(state, AsBytes("Secret"));
    uint8_t text[] = "Attack at dawn";
    RC4Crypt(state, text, text, 5);
    RC4Crypt(state, text + 5, text + 5, 9);
    EXPECT_EQ(ToHex({text, 14}), "45a01f645fc35b383552544b9bf5");
}

TEST(SHA2, GivesThePublishedDigests) {
    EXPECT_TRUE(ToHex(Sha256(AsBytes("abc"))).starts_with("ba7816bf8f01cfea"));
    EXPECT_TRUE(ToHex(Sha384(AsBytes("abc"))).starts_with("cb00753f45a35e8b"));
    EXPECT_TRUE(ToHex(Sha512(AsBytes("abc"))).starts_with("ddaf35a193617aba"));
}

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
