#include <random>

#include "Common/PlaneGeometry.h"
#include "PDF/Annots/Ink.h"
#include "PDF/Annots/InkEraser.h"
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

TEST(Ink, IsErasedWhereTheRubberPasses) {
    // clang-format off
    const struct {
        const char *what, *strokes;
        Point from, to;
        double width;
        const char* left;
    } cases[] = {
        {"between two points", "[0 0 10 0 20 0 30 0]", {15, -10}, {15, 10}, 2, "[[0 0 10 0 13 0] [17 0 20 0 30 0]]"},
        {"over a point", "[0 0 10 0 20 0 30 0]", {20, -10}, {20, 10}, 2, "[[0 0 10 0 18 0] [22 0 30 0]]"},
        {"with a tap", "[0 50 10 50 30 50]", {15, 50}, {15, 50}, 2, "[[0 50 10 50 13 50] [22 50 30 50]]"},
        {"beside its path", "[0 5 30 5]", {10, 0}, {20, 0}, 6, "[[0 5 4 5] [26 5 30 5]]"},
        {"left of the axis", "[-30 -5 -10 -5]", {-20, -9}, {-20, 0}, 1, "[[-30 -5 -21 -5] [-19 -5 -10 -5]]"},
        {"over a dot, but not the other", "[5 5] [50 50]", {4, 5}, {6, 5}, 1, "[[50 50]]"},
        {"past the end of a line through both", "[0 0 10 0]", {14, -9}, {14, 9}, 2, "[[0 0 10 0]]"},
        {"without width", "[0 0 10 0]", {5, 0}, {6, 0}, 0, "[[0 0 10 0]]"},
        {"from nowhere", "[0 0 10 0]", {5, std::nan("")}, {6, 0}, 1, "[[0 0 10 0]]"},
    };
    // clang-format on
    for (const auto& c : cases) {
        Annotated<Ink> made("/Rect [-99 -99 99 99] /InkList [" + std::string(c.strokes) + "]");
        EXPECT_EQ(made.annot.Erase(c.from, c.to, c.width), c.width > 0 && !std::isnan(c.from.y)) << c.what;
        EXPECT_EQ(made.Entry("InkList"), c.left) << c.what;
    }
    EXPECT_FALSE(Annotated<Ink>("/Rect [0 0 9 9] /InkList [[0 0 9 9]]").annot.Erase({20, 0}, {20, 9}, 2));
}

/// Whether a stroke passes within a hundredth of the point.
bool IsOnInk(const std::vector<InkEraser::Stroke>& strokes, Point p) {
    for (const InkEraser::Stroke& stroke : strokes) {
        for (size_t i = 1; i < stroke.size(); ++i) {
            const Point a = stroke[i - 1], along = stroke[i] - a;
            const double length = SquaredLength(along);
            const double t = length > 0 ? std::clamp(Dot(p - a, along) / length, 0.0, 1.0) : 0;
            if (Length(a + t * along - p) < 0.01)
                return true;
        }
    }
    return false;
}

TEST(InkEraser, LeavesAllInkThatItDoesNotTouch) {
    std::mt19937 random(7);
    const auto point = [&] { return Point{random() % 1000 / 10.0 - 50, random() % 1000 / 10.0 - 50}; };
    for (int round = 0; round < 300; ++round) {
        InkEraser::Stroke stroke{point()};
        for (int i = 0; i < 40; ++i)
            stroke.push_back(stroke.back() + 0.1 * point());
        const Point from = point(), to = point(), along = Normalized(to - from);
        const double width = 1 + random() % 5;
        std::vector<InkEraser::Stroke> strokes{stroke};
        InkEraser(from, to, width).Erase(strokes);

        for (size_t i = 1; i < stroke.size(); ++i) {
            for (double t = 0; t <= 1; t += 0.25) {
                const Point p = stroke[i - 1] + t * (stroke[i] - stroke[i - 1]);
                const double beside = std::abs(Cross(along, p - from)) - width;
                const double beyond = std::max(-Dot(along, p - from), Dot(along, p - to)) - width;
                if (std::max(beside, beyond) > 1) {
                    ASSERT_TRUE(IsOnInk(strokes, p)) << round;
                } else if (std::max(beside, beyond) < -0.2) {
                    ASSERT_FALSE(IsOnInk(strokes, p)) << round;
                }
            }
        }
    }
}

TEST(Ink, AHighlighterLetsTheTextThrough) {
    Annotated<Ink> made("/Subtype /Ink /Rect [0 0 9 9] /C [1 1 0] /IT /InkHighlight /InkList [[1 1 8 8]]");
    made.annot.RefreshAppearance();
    const SDF::Obj* states = made.annot.GetAppearance()->FindDict("Resources")->FindDict("ExtGState");
    EXPECT_EQ(states->FindDict("G0")->FindName("BM"), "Multiply");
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
