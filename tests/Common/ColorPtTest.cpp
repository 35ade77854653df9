#include <gtest/gtest.h>

#include "Common/ColorPt.h"

namespace vnx::Common {
namespace {

TEST(ColorPt, CopyOfAShrunkColourHasRoomForFour) {
    PDF::ColorPt color(1, 2, 3, 4);
    color.SetColorantNum(6);
    EXPECT_EQ(color.Get(0), 0);
    color.SetColorantNum(2);
    PDF::ColorPt copy = color;
    copy.Set(0, 0, 3, 4);
    EXPECT_EQ(copy.Get(3), 4);
    EXPECT_EQ(copy, color);
    EXPECT_NE(PDF::ColorPt(1, 0, 0, 1), PDF::ColorPt(1));
}

}  // namespace
}  // namespace vnx::Common
