#include "PDF/Annots/Ink.h"
#include "Support/Annotated.h"

namespace vnx::PDF::Annots {
namespace {

using namespace Test;

TEST(Ink, CreatesWhatIsMissingAndReadsWhatIsThere) {
    Annotated<Ink> made("/Rect [0 0 1 1]");
    made.annot.SetPoint(2, 1, {5, 6});
    EXPECT_EQ(made.Entry("InkList") + made.Entry("Rect"), "[[] [] [0 0 5 6]][0 0 5 6]");
    EXPECT_FAILS(made.annot.SetPoint(UINT32_MAX, 0, {}), "index out of bounds.");

    Annotated<Ink> odd("/InkList [7 [1 2 3 4 5]]");
    EXPECT_EQ(odd.annot.GetPointCount(0), 0);
    EXPECT_EQ(odd.annot.GetPointCount(1), 2);
    EXPECT_EQ(odd.annot.GetPoint(1, 1), Point(3, 4));
    EXPECT_EQ(odd.annot.GetPoint(1, 1u << 31), Point());
    odd.annot.SetPoint(0, 0, {8, 9});
    EXPECT_EQ(odd.Entry("InkList"), "[[8 9] 7 [1 2 3 4 5]]");
}

TEST(Ink, MovesWithItsRectangle) {
    Annotated<Ink> made("/Subtype /Ink /Rect [0 0 100 100] /Border [0 0 2] /InkList [[50 50] [1 99]]");
    made.annot.Resize({0, 0, 201, 51});
    EXPECT_EQ(made.Entry("InkList"), "[[100.5 25.5] [1 50]]");
}

TEST(Ink, IsDrawn) {
    const std::string plain = "/MK <</__smooth_with_bezier_curve false>> ";
    const struct {
        std::string entries, drawn, rect;
    } cases[] = {
  // clang-format off
        {"/InkList []",                             "none",                         "[0 0 9 9]"},
        {"/InkList [[]]",                           "1 J",                          "[0 0 9 9]"},
        {"/InkList [[10 20]]",                      "10.01 20 m",                   "[7.5 17.5 12.5 22.5]"},
        {"/InkList [[10 20]]" + plain,              "c h S",                        "[0 0 12 22]"},
        {"/InkList [[20 0 50 0] [90 9]]",           "20 0 m 30 0 40 0 50 0 c S",    "[17.5 -2.5 92.5 11.5]"},
        {"/InkList [[3 3 4 6 5 3]]" + plain,        "3 3 m 4 6 l 5 3 l S",          "[0 0 9 9]"},
        {"/InkList [[3 3 4 6]] /C []" + plain,      "4 6 l n",                      "[0 0 9 9]"},
  // clang-format on
    };
    for (const auto& c : cases) {
        const Annotated made("/Subtype /Ink /Rect [0 0 9 9] /C [0] /Border [0 0 4] " + c.entries);
        EXPECT_THAT(Refreshed(made.annot), HasSubstr(c.drawn)) << c.entries;
        EXPECT_EQ(made.Entry("Rect"), c.rect) << c.entries;
    }
}

}  // namespace
}  // namespace vnx::PDF::Annots
