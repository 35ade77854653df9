#include <gtest/gtest.h>

#include "Crypto/MD5.h"
#include "Support/Files.h"
#include "Support/Hex.h"

namespace vnx::Common {
namespace {

using Test::AsBytes;
using Test::ToHex;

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

}  // namespace
}  // namespace vnx::Common
