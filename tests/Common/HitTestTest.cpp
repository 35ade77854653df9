#include <gtest/gtest.h>

#include "Common/HitTest.h"

namespace vnx::Common {
namespace {

TEST(HitTest, FindsTheNearestPointOfAnEllipse) {
    int iterations = 0;
    double x = 0, y = 0;
    EXPECT_EQ(DistancePointEllipse(0, 5, 4, 2, 1e-8, 32, iterations, x, y), 3);
    EXPECT_NEAR(DistancePointEllipse(-3, 6, 2, 4, 1e-8, 32, iterations, x, y), 3.2065, 1e-4);
    EXPECT_NEAR(x * x / 4 + y * y / 16, 1, 1e-6);
    EXPECT_LT(x, 0);

    const Point square[] = {
        {0,  0 },
        {10, 0 },
        {10, 10},
        {0,  10}
    };
    EXPECT_TRUE(PointInPolygon(square, 5, 5));
    EXPECT_FALSE(PointInPolygon(square, 15, 5));
}

}  // namespace
}  // namespace vnx::Common
