#include <gtest/gtest.h>

#include "Markup/Css.h"

namespace vnx::pdf2html {
namespace {

TEST(Css, WritesLengths) {
    EXPECT_EQ(LengthToCSS({3.25, CssLength::e_pt}, true), "3.25pt");
    EXPECT_EQ(LengthToCSS({3.25, CssLength::e_pt}, false), "3pt");
    EXPECT_EQ(LengthToCSS({1, CssLength::e_number}, true), "1.00");
    std::string style;
    AppendStyle("left", 595.2756, "px", style);
    AppendStyleFixed("width", 100, "px", style);
    EXPECT_EQ(style, "left:595.276px;width:100.0px;");
}

TEST(Css, NamesTheSimplestTransform) {
    const std::pair<Common::Matrix2D, const char*> cases[] = {
        {{1, 0, 0, 1, 10, 20}, "translate(10.000000, 20.000000)"                                    },
        {{2, 0, 0, 2, 0, 0},   "scale(2.000000)"                                                    },
        {{2, 0, 0, 3, 0, 0},   "scale(2.000000, 3.000000)"                                          },
        {{0, 1, -1, 0, 0, 0},  "matrix(0.000000, 1.000000, -1.000000, 0.000000, 0.000000, 0.000000)"},
        {{1, 0, 0, 1, 0, 0},   "matrix(1.000000, 0.000000, 0.000000, 1.000000, 0.000000, 0.000000)" }
    };
    for (const auto& [matrix, text] : cases)
        EXPECT_EQ(TransformToCSS(matrix), text);
}

TEST(Css, WritesColors) {
    const auto rgb = PDF::ColorSpace::CreateDeviceRGB();
    EXPECT_EQ(ColorToCSS({1, 1, 1}, rgb), "white");
    EXPECT_EQ(ColorToCSS({0.5, -3, 7}, rgb), "rgb(127,0,255)");
    EXPECT_EQ(ColorToCSS({1, 1, 1}, PDF::ColorSpace::CreatePattern()), "black");
}

}  // namespace
}  // namespace vnx::pdf2html
