/*
 * Checks the arithmetic under the layout: turning points into units, of which 40 make a point,
 * collapsing margins, and stacking and aligning extents. The four numbers of an extent or margin
 * stand for left, up, right and down.
 */
#include <gtest/gtest.h>

#include <limits>

#include "Layout/Direction.h"

namespace vnx::Layout {
namespace {

// 0.0125 points are half a unit and go to 0, while 0.0375 are one and a half and go to 2. Infinity
// is cut to a limit and NaN becomes 0.
TEST(Direction, RoundsPointsToEven) {
    const struct {
        double points;
        int32_t expected;
    } cases[] = {
        {0.0125,                                   0      },
        {0.0375,                                   2      },
        {10.0125,                                  400    },
        {-0.0375,                                  -2     },
        {std::numeric_limits<double>::infinity(),  1 << 27},
        {std::numeric_limits<double>::quiet_NaN(), 0      },
    };
    for (const auto& c : cases)
        EXPECT_EQ(FromPoints(c.points), c.expected) << c.points;
}

// Two positive margins give the larger one; as soon as one is negative, they are added.
TEST(DirExtents, CollapsesMargins) {
    EXPECT_EQ(Collapse(6, 4), 6);
    EXPECT_EQ(Collapse(6, -4), 2);
    EXPECT_EQ(Collapse(-6, -4), -10);
}

// Downwards, the margins 5 and 7 collapse to 7. To the right, the second box reaches 80 + 30 =
// 110, which is 10 more than the extent of 100, so the margin becomes 10.
TEST(DirExtents, StacksBehindTheLargerMargin) {
    DirExtents line = {
        {0, 10, 100, 3},
        {0, 0,  0,   5}
    };
    line.Stack(eDownDir, {
                             {0, 12, 80, 4},
                             {0, 7,  30, 1}
    });
    EXPECT_EQ(line, (DirExtents{
                        {0, 10, 100, 3 + 7 + 12 + 4},
                        {0, 0,  10,  1             }
    }));
}

TEST(DirExtents, PlacesWithinARegion) {
    const DirExtents region = {
        {0,         0, 100, 0},
        {}
    };
    const DirExtents word = {
        {0,         0, 30, 0},
        {}
    };
    EXPECT_EQ(region.LeadingOffset(eRightDir, word), 0);
    EXPECT_EQ(region.CentreOffset(eRightDir, word), 35);
    EXPECT_EQ(region.TrailingOffset(eRightDir, word), 70);
}

}  // namespace
}  // namespace vnx::Layout
