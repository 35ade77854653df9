#include <gtest/gtest.h>

#include <map>
#include <random>

#include "PDF/Render/PDFAGG/Paths/ScanConverter.h"

namespace vnx::PDF {
namespace {

std::map<std::pair<int, int>, int> GetCoverage(ScanConverter& shape) {
    std::map<std::pair<int, int>, int> coverage;
    shape.Rewind();
    for (CoverRow row; shape.NextRow(row);)
        for (const CoverSpan& span : row.spans)
            for (int i = 0; i < span.length; ++i)
                coverage[{span.x + i, row.y}] = span.covers ? span.covers[i] : span.cover;
    return coverage;
}

TEST(ScanConverter, CoversTheSameWhenItsCellsOutgrowTheClipBox) {
    const auto scribble = [](const CommonRect& clip_box) {
        ScanConverter shape;
        shape.Reset(clip_box, ScanConverter::e_even_odd);
        std::minstd_rand random;
        for (int i = 0; i < 3000; ++i)
            shape.LineTo(random() % 10'001 / 100.0 - 20, random() % 10'001 / 100.0 + 7);
        EXPECT_GT(shape.GetCellCount(), 100'000);
        const auto coverage = GetCoverage(shape);
        EXPECT_TRUE(coverage == GetCoverage(shape)) << "swept again";

        shape.AddQuad({0, 10, 2, 10, 2, 11, 0, 11});
        EXPECT_EQ(GetCoverage(shape).size(), 2) << "the next shape";
        return coverage;
    };
    EXPECT_TRUE(scribble({-20, 7, 80, 107}) == scribble({-5000, -5000, 5000, 5000}));
}

TEST(ScanConverter, CoversUprightRectanglesLikeOtherShapes) {
    std::minstd_rand random;
    const auto coordinate = [&] { return random() % 4 ? random() % 1400 / 100.0 - 2 : double(random() % 12); };
    for (int i = 0; i < 3000; ++i) {
        const Point a{coordinate(), coordinate()}, c{coordinate(), coordinate()};
        const Point b = random() % 2 ? Point{a.x, c.y} : Point{c.x, a.y};
        const Point corners[] = {
            a, b, c, {b.x == c.x ? a.x : c.x, b.x == c.x ? c.y : a.y}
        };

        ScanConverter rectangle, other;
        for (ScanConverter* shape : {&rectangle, &other}) {
            shape->Reset({0, 0, 10, 10}, i % 2 ? ScanConverter::e_even_odd : ScanConverter::e_non_zero);
            for (const Point& corner : corners)
                shape->LineTo(corner.x, corner.y);
            if (i % 3 == 0)
                shape->LineTo(a.x, a.y);
        }
        other.MoveTo(0, 0);
        other.LineTo(5, 5);
        ASSERT_TRUE(GetCoverage(rectangle) == GetCoverage(other)) << a.x << ' ' << a.y << ' ' << c.x << ' ' << c.y;
    }
}

TEST(ScanConverter, SeesWhatFollowsARectangle) {
    const struct {
        const char* what;
        std::vector<Point> more;
        size_t covered;
    } cases[] = {
        {"nothing",              {},                                 8 },
        {"the way back",         {{0, 0}},                           8 },
        {"a step before that",   {{-2, 2}, {-2, 0}},                 12},
        {"a square behind that", {{0, 0}, {0, -2}, {2, -2}, {2, 0}}, 12},
    };
    for (const auto& c : cases) {
        ScanConverter shape;
        shape.Reset({-10, -10, 10, 10});
        for (const Point corner : {
                 Point{0, 0},
                 Point{4, 0},
                 Point{4, 2},
                 Point{0, 2}
        })
            shape.LineTo(corner.x, corner.y);
        for (const Point& corner : c.more)
            shape.LineTo(corner.x, corner.y);
        EXPECT_EQ(GetCoverage(shape).size(), c.covered) << c.what;
    }
}

}  // namespace
}  // namespace vnx::PDF
