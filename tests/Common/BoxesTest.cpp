#include <gtest/gtest.h>

#include <cmath>

#include "Common/Boxes.h"

namespace vnx {
namespace {

TEST(Boxes, EdgesTouchButDoNotOverlap) {
    const CommonRect box(0, 0, 10, 10);
    const struct {
        const char* what;
        CommonRect other;
        bool touches;
        CommonRect shared;
    } cases[] = {
  // clang-format off
        {"across a corner", {5, 5, 20, 20},     true,  {5, 5, 10, 10}},
        {"edge to edge",    {10, 0, 20, 10},    true,  {}},
        {"a point inside",  {3, 3, 3, 3},       true,  {}},
        {"beside",          {11, 0, 20, 10},    false, {}},
        {"no number",       {NAN, 20, NAN, 30}, false, {}},
  // clang-format on
    };
    for (const auto& c : cases) {
        EXPECT_EQ(BoxesTouch(box, c.other), c.touches) << c.what;
        EXPECT_EQ(BoxesOverlap(box, c.other), HasArea(c.shared)) << c.what;
        EXPECT_EQ(Intersection(box, c.other), c.shared) << c.what;
    }
}

}  // namespace
}  // namespace vnx
