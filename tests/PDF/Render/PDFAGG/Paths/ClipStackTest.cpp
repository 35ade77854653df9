#include <gtest/gtest.h>

#include "PDF/Render/PDFAGG/Paths/ClipStack.h"

namespace vnx::PDF {
namespace {

bool ClipTo(ClipStack& clip, const CommonRect& rect) {
    ScanConverter shape;
    shape.Reset(clip.GetRect());
    shape.AddQuad(TransformCorners(rect, {}));
    return clip.IntersectPath(shape, rect);
}

int CoverAt(const ClipStack& clip, int x, int y) {
    int cover = 0;
    clip.GetMask()->ForEachSpan(y, x, x + 1, [&](const CoverSpan& s) { cover = s.covers ? *s.covers : s.cover; });
    return cover;
}

TEST(ClipStack, NarrowsAndRestores) {
    ClipStack clip({0, 0, 100, 100});
    clip.Push();
    EXPECT_TRUE(ClipTo(clip, {10, 10, 60.5, 60}));
    EXPECT_EQ(clip.GetPixelBox(), (PixelBox{10, 10, 61, 60})) << "the partly covered column stays";

    clip.Push();
    EXPECT_TRUE(ClipTo(clip, {30, 30.5, 90, 90}));
    EXPECT_EQ(CoverAt(clip, 40, 40), 255);
    EXPECT_NEAR(CoverAt(clip, 60, 30), 64, 1);
    EXPECT_EQ(CoverAt(clip, 20, 40), 0);
    EXPECT_FALSE(clip.IntersectRect({70, 70, 80, 80}));

    clip.Pop();
    EXPECT_EQ(CoverAt(clip, 20, 40), 255);
    for (int i = 0; i < 3; ++i)
        clip.Pop();
    EXPECT_EQ(clip.GetMask(), nullptr);
    EXPECT_EQ(clip.GetRect(), CommonRect(0, 0, 100, 100));
}

TEST(ScanConverter, DrawsVeryLongEdgesOnce) {
    ClipStack clip({0, 0, 100'000, 10});
    ScanConverter shape;
    shape.Reset(clip.GetRect());
    shape.AddQuad({0, 0, 100'000, 1, 100'000, 5, 0, 5});
    clip.IntersectPath(shape, {});
    EXPECT_NEAR(CoverAt(clip, 50'000, 0), 128, 2);
    EXPECT_EQ(CoverAt(clip, 99'999, 3), 255);
}

TEST(ScanConverter, TakesCoordinatesOfAnySize) {
    ClipStack clip({0, 0, 10, 10});
    EXPECT_TRUE(ClipTo(clip, {-1e300, -1e300, 1e300, 5}));
    EXPECT_EQ(clip.GetPixelBox(), (PixelBox{0, 0, 10, 5}));
    EXPECT_FALSE(ClipTo(clip, {0, 0, NAN, INFINITY}));
}

}  // namespace
}  // namespace vnx::PDF
