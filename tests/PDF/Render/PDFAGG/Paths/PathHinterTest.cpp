#include <gtest/gtest.h>

#include "PDF/PathData.h"
#include "PDF/Render/PDFAGG/Paths/PathHinter.h"

namespace vnx::PDF {
namespace {

PathData Rectangles(std::initializer_list<CommonRect> rects) {
    PathData path;
    for (const CommonRect& r : rects)
        path.AddRect(r.x1, r.y1, r.x2 - r.x1, r.y2 - r.y1);
    return path;
}

PathView View(const PathData& path) { return {path.operators, path.points}; }

CommonRect Filled(PathHinter& hinter, const CommonRect& rect) {
    EXPECT_TRUE(hinter.HintFill(View(Rectangles({rect})), {}, true));
    EXPECT_EQ(hinter.GetKind(), PathHinter::e_rectangle);
    return hinter.GetBBox();
}

// clang-format off

TEST(PathHinter, SnapsLongRectanglesOnly) {
    PathHinter hinter;
    EXPECT_EQ(Filled(hinter, {0.25, 10.25, 100.25, 10.5}), CommonRect(0, 10, 100, 11));
    EXPECT_EQ(Filled(hinter, {30.25, 30.5, 40.25, 40.5}), CommonRect(30.25, 30.5, 40.25, 40.5));
}

TEST(PathHinter, NeighboursShareTheirEdgeUntilTheNextPage) {
    PathHinter hinter;
    const CommonRect large = Filled(hinter, {0, 0, 50.75, 50});
    EXPECT_EQ(Filled(hinter, {50.75, 1, 55, 5}).x1, large.x2);
    hinter.BeginPage();
    EXPECT_EQ(Filled(hinter, {50.75, 1, 55, 5}).x1, 50.75);
}

TEST(PathHinter, KeepsTheDirectionOfARectangle) {
    PathHinter hinter;
    ASSERT_TRUE(hinter.HintFill(View(Rectangles({{40.125, 0.125, 0.125, 20.125}})), {}, true));
    EXPECT_TRUE(std::ranges::equal(hinter.GetHintedPath().points, Quad{40, 0, 0, 0, 0, 20, 40, 20}));
}

TEST(PathHinter, PullsAClipOntoTheEnclosingOne) {
    PathHinter hinter;
    Quad page{0, 0, 100, 0, 100, 100, 0, 100};
    hinter.SnapCorners(page);
    ASSERT_TRUE(hinter.HintClip(View(Rectangles({{20, -0.9, 99.1, 50.1}})), {}, true));
    EXPECT_EQ(hinter.GetBBox(), CommonRect(20, 0, 100, 50));
}

TEST(PathHinter, DeclinesWhatItCouldSpoil) {
    PathHinter hinter;
    const PathData two = Rectangles({
        {0,  0,  20, 20},
        {10, 10, 30, 30}
    });
    EXPECT_TRUE(hinter.HintFill(View(two), {}, true));
    EXPECT_FALSE(hinter.HintFill(View(two), {}, false));
    EXPECT_FALSE(hinter.HintFill(View(Rectangles({{0, 0, 3e6, 20}})), {}, true));
}

TEST(PathHinter, CentresLines) {
    const struct {
        double width, drift, y, hinted_width;
    } cases[] = {
        {0.2, 0,   10.5, 1},
        {1,   0,   10.5, 1},
        {2,   0,   10,   2},
        {1,   0.4, 10.5, 1},
        {1,   0.6, 0,    0},
    };
    for (const auto& c : cases) {
        PathData line;
        line.MoveTo(0, 10.3);
        line.LineTo(40, 10.3 + c.drift);
        PathHinter hinter;
        ASSERT_EQ(hinter.HintStroke(View(line), {}, c.width), c.hinted_width != 0) << c.width << " " << c.drift;
        if (c.hinted_width != 0) {
            EXPECT_EQ(hinter.GetHintedPath().points[3], c.y) << c.width;
            EXPECT_EQ(hinter.GetWidth(), c.hinted_width) << c.width;
        }
    }
}

TEST(PathAnalyser, ScoresSmallShapesHigher) {
    PathAnalyser analyser;
    analyser.Analyse(View(Rectangles({{0, 0, 15, 20}})), {}, false);
    EXPECT_NEAR(analyser.GetScore(), 0, 1e-9);

    PathData square;
    square.MoveTo(0, 0);
    for (const Point p : {
             Point{3, 0},
             {3, 3},
             {0, 3},
             {0, 0}
    })
        square.LineTo(p.x, p.y);
    square.Close();
    analyser.Analyse(View(square), {}, false);
    EXPECT_NEAR(analyser.GetScore(), 0.704, 1e-9);
    EXPECT_EQ(analyser.GetPath().operators.size(), 5u) << "the fourth side is the close";
}

TEST(SnapMemory, RemembersOnlyTheRecentPast) {
    SnapMemory memory;
    for (int i = 0; i < 10'000; ++i)
        memory.Store(i * 512, i);
    EXPECT_EQ(memory.Find((10'000 - 2047) * 512), 10'000 - 2047);
    EXPECT_FALSE(memory.Find((10'000 - 4095) * 512));
}

// clang-format on

}  // namespace
}  // namespace vnx::PDF
