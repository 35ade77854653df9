#include <gtest/gtest.h>

#include "Common/PixHandle.h"

namespace vnx::Img {
namespace {

TEST(PixHandle, ThresholdsGrayWithOneForWhite) {
    const uint8_t gray[] = {126, 127, 0, 255, 255, 0, 0, 0, 200};
    PixHandle bits;
    GrayToMonochrome(bits, gray, 9, 1, 9, false);
    ASSERT_TRUE(bits);
    EXPECT_EQ(bits.GetRow(0)[0], 0b01011000);
    EXPECT_EQ(bits.GetRow(0)[1] >> 7, 1);
}

TEST(PixHandle, FewColoursStillGetAByteEach) {
    const uint8_t bgra[] = {0, 0, 255, 255, 255, 0, 0, 255};
    PixHandle indices;
    RGBToPalette(indices, bgra, 2, 1, 8, true);
    ASSERT_EQ(indices.GetDepth(), 8u);
    uint8_t red, green, blue;
    GetPaletteColor(indices, indices.GetRow(0)[0], red, green, blue);
    EXPECT_EQ(std::tuple(red, green, blue), std::tuple(255, 0, 0));
    GetPaletteColor(indices, 200, red, green, blue);
    EXPECT_EQ(red, 0);
}

}  // namespace
}  // namespace vnx::Img
