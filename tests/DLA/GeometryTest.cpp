#include <gtest/gtest.h>

#include "DLA/BoxGrid.h"
#include "DLA/Geometry.h"

namespace vnx::DLA {
namespace {

TEST(SegmentDistance, IsTheShortestWay) {
    const struct {
        const char* what;
        Point a1, a2, b1, b2;
        double expected;
    } cases[] = {
        {"crossing",                {0, 0}, {10, 10}, {0, 10}, {10, 0}, 0},
        {"side by side",            {0, 0}, {10, 0},  {4, 1},  {20, 1}, 1},
        {"one behind the other",    {0, 0}, {10, 0},  {13, 4}, {20, 4}, 5},
        {"an end near the middle",  {0, 0}, {10, 0},  {5, 2},  {5, 9},  2},
        {"a point",                 {0, 0}, {10, 0},  {5, 3},  {5, 3},  3},
        {"touching at an end only", {0, 0}, {10, 0},  {5, 0},  {5, 9},  0},
    };
    for (const auto& c : cases) {
        EXPECT_DOUBLE_EQ(SegmentDistance(c.a1, c.a2, c.b1, c.b2), c.expected) << c.what;
        EXPECT_DOUBLE_EQ(SegmentDistance(c.b2, c.b1, c.a1, c.a2), c.expected) << c.what;
    }
}

TEST(BoxGrid, KeepsFewBoxesInEachCellOfLongPages) {
    std::vector<CommonRect> boxes;
    for (int line = 0; line < 5000; ++line)
        for (int word = 0; word < 10; ++word)
            boxes.emplace_back(60 * word, 12 * line, 60 * word + 50, 12 * line + 10);
    const BoxGrid grid(boxes);
    for (int row = 0; row < grid.GetRowCount(); ++row)
        for (int column = 0; column < grid.GetColumnCount(); ++column)
            EXPECT_LE(grid.GetCell(row, column).size(), 6u) << row << ' ' << column;
    EXPECT_EQ(grid.FindTouching({51, 11, 119, 23}), (std::vector<uint32_t>{11}));
}

}  // namespace
}  // namespace vnx::DLA
