#include <gtest/gtest.h>

#include "Crypto/SHA2.h"
#include "Support/Files.h"
#include "Support/Hex.h"

namespace vnx::Common {
namespace {

using Test::AsBytes;
using Test::ToHex;

TEST(SHA2, GivesThePublishedDigests) {
    EXPECT_TRUE(ToHex(Sha256(AsBytes("abc"))).starts_with("ba7816bf8f01cfea"));
    EXPECT_TRUE(ToHex(Sha384(AsBytes("abc"))).starts_with("cb00753f45a35e8b"));
    EXPECT_TRUE(ToHex(Sha512(AsBytes("abc"))).starts_with("ddaf35a193617aba"));
}

}  // namespace
}  // namespace vnx::Common
