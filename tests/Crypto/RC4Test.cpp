#include <gtest/gtest.h>

#include "Crypto/RC4.h"
#include "Support/Files.h"
#include "Support/Hex.h"

namespace vnx::Common {
namespace {

using Test::AsBytes;
using Test::ToHex;

TEST(RC4, GoesOnWhereItStopped) {
    RC4State state;
    RC4Init(state, AsBytes("Secret"));
    uint8_t text[] = "Attack at dawn";
    RC4Crypt(state, text, text, 5);
    RC4Crypt(state, text + 5, text + 5, 9);
    EXPECT_EQ(ToHex({text, 14}), "45a01f645fc35b383552544b9bf5");
}

}  // namespace
}  // namespace vnx::Common
