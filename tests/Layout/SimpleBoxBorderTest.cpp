/*
 * Draws borders of various widths around one box and checks that the pen ends where it began and
 * that a side without width draws no line. The handler needs just the sum of all moves and the
 * number of lines for this.
 */
#include <gtest/gtest.h>

#include "Layout/SimpleBoxBorder.h"

namespace vnx::Layout {
namespace {

struct PenLog : iContentHandler {
    void Move(IntVec2 by) override { m_pen += by; }
    void DrawLine(IntVec2 by) override {
        m_pen += by;
        ++m_lines;
    }
    IntVec2 m_pen;
    int m_lines = 0;
};

TEST(SimpleBoxBorder, ReturnsThePen) {
    const struct {
        const char* what;
        int32_t widths[4];
        int lines;
    } cases[] = {
        {"none",          {0, 0, 0, 0},  0},
        {"all the same",  {7, 7, 7, 7},  4},
        {"the upper one", {0, 40, 0, 0}, 1},
        {"odd widths",    {3, 5, 7, 9},  4},
    };
    for (const auto& c : cases) {
        SimpleBoxBorder border;
        // The widths are indexed by direction, in the order left, up, right, down.
        for (const Direction side : {eLeftDir, eUpDir, eRightDir, eDownDir})
            border[side] = {c.widths[side], side, 0xFF000000};
        PenLog log;
        // The four extents differ, so going out by one and back by another would show in the pen.
        border.Draw({10, 20, 300, 400}, log);
        EXPECT_EQ(log.m_pen, IntVec2()) << c.what;
        EXPECT_EQ(log.m_lines, c.lines) << c.what;
    }
}

}  // namespace
}  // namespace vnx::Layout
