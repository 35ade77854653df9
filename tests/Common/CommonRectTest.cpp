#include <gtest/gtest.h>

#include "Common/CommonRect.h"

namespace vnx::Common {
namespace {

TEST(CommonRect, TakesItsCornersInAnyOrder) {
    CommonRect rect;
    EXPECT_TRUE(rect.IntersectRect({10, 10, 0, 0}, {5, 20, 20, 5}));
    EXPECT_EQ(rect, CommonRect(5, 5, 10, 10));
    EXPECT_FALSE(rect.IntersectRect({0, 0, 10, 10}, {10, 0, 20, 10}));
    EXPECT_EQ(rect, CommonRect());
    EXPECT_TRUE(CommonRect(0, 0, 10, 10).ContainsRect({10, 10, 0, 0}));

    rect.Set(5, 0, 1, 2);
    rect.ExtendToPoint(7, 3);
    EXPECT_EQ(rect, CommonRect(7, 0, 1, 3));
    rect.Set(-1.5, 0.5, 2.5, -0.5);
    rect.RoundToWholeNumbers();
    EXPECT_EQ(rect, CommonRect(-1, 0, 3, 1));
}

TEST(CommonRect, MirroredQuadStillStartsAtItsLowerLeft) {
    CommonRect rect(1, 2, 3, 5);
    Point quad[4];
    RectToQuad(rect, {-1, 0, 0, 1, 0, 0}, quad);
    EXPECT_EQ(quad[0], Point(-3, 2));
    EXPECT_EQ(quad[2], Point(-1, 5));
    EXPECT_EQ(rect, CommonRect(-3, 2, -1, 5));
}

}  // namespace
}  // namespace vnx::Common
