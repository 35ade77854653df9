#include <cmath>

#include "Common/Numeric.h"
#include "Support/Expect.h"

namespace vnx::Common {

TEST(Numeric, ProductsThrowRatherThanWrap) {
    EXPECT_EQ(CheckedProduct(65536, 65536u, uint8_t{3}), uint64_t{3} << 32);
    EXPECT_FAILS(CheckedProduct(INT32_MAX, INT32_MAX, 4), "Size out of range");
    EXPECT_FAILS(CheckedProduct(-2, -2), "Size out of range");
    EXPECT_FAILS(CheckedProduct(0, -1), "Size out of range");
}

TEST(Numeric, ConversionsSaturate) {
    EXPECT_EQ(SaturateCast<int>(-2.9), -2);
    EXPECT_EQ(SaturateCast<int>(NAN), 0);
    EXPECT_EQ(SaturateCast<int>(-1e300), INT32_MIN);
    EXPECT_EQ(SaturateCast<int64_t>(0x1p63), INT64_MAX);
    EXPECT_EQ(SaturateCast<uint8_t>(-0.5), 0);
    EXPECT_EQ(SaturateCast<uint8_t>(300), 255);
    EXPECT_EQ(SaturateCast<uint32_t>(int64_t{-1}), 0u);
    EXPECT_EQ(SaturateCast<int>(UINT64_MAX), INT32_MAX);
}

TEST(Numeric, ComparesWithinThePrecision) {
    EXPECT_TRUE(AlmostEqual(1, 1 + 0x1p-52));
    EXPECT_FALSE(AlmostEqual(1, 1 + 0x1p-51));
    EXPECT_TRUE(AlmostEqual(0, 0));
    EXPECT_FALSE(AlmostEqual(0, 1e-300));
    EXPECT_FALSE(DefinitelyLess(1, 1 + 0x1p-51));
    EXPECT_TRUE(DefinitelyLess(1, 1 + 0x1p-50));
}

}  // namespace vnx::Common
