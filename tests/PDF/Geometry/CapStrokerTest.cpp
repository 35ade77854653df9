#include <gmock/gmock.h>

#include "PDF/Geometry/CapStroker.h"

namespace vnx::PDF {
namespace {

using Polygon = std::vector<Point>;
using testing::ElementsAre;
using testing::SizeIs;

std::vector<Polygon> Stroke(const CapStroker& pen, const Polygon& points, bool is_closed = false) {
    Polylines path, outline;
    for (const Point& point : points)
        path.LineTo(point);
    if (is_closed)
        path.Close();
    pen.Stroke(path, outline);

    std::vector<Polygon> polygons;
    for (size_t i = 0; i < outline.GetCount(); ++i)
        polygons.emplace_back(outline.Get(i).points.begin(), outline.Get(i).points.end());
    return polygons;
}

// clang-format off

TEST(CapStroker, GivesEachEndItsOwnCap) {
    CapStroker pen{.width = 2, .start_cap = CapStroker::e_square_cap, .end_cap = CapStroker::e_triangle_cap};
    EXPECT_THAT(Stroke(pen, {{0, 0}, {10, 0}}), ElementsAre(Polygon{{-1, 1}, {-1, -1}, {10, -1}, {11, 0}, {10, 1}}));

    pen.dashes.AddPair(4, 4);
    EXPECT_THAT(Stroke(pen, {{0, 0}, {16, 0}}),
                ElementsAre(Polygon{{-1, 1}, {-1, -1}, {4, -1}, {4, 1}}, Polygon{{8, 1}, {8, -1}, {12, -1}, {12, 1}}))
        << "the last dash stops short of the end";
    EXPECT_THAT(Stroke(pen, {{0, 0}, {10, 0}}), ElementsAre(SizeIs(4), SizeIs(5)));
}

TEST(CapStroker, FiguresWithoutLengthShowTheirCaps) {
    const CapStroker pen{.width = 2, .start_cap = CapStroker::e_square_cap, .end_cap = CapStroker::e_square_cap};
    const Polygon square{
        {4, 4},
        {6, 4},
        {6, 6},
        {4, 6}
    };
    EXPECT_THAT(Stroke(pen, {{5, 5}, {5, 5}}), ElementsAre(square));
    EXPECT_THAT(Stroke(pen, {{5, 5}}, true), ElementsAre(square));
    EXPECT_THAT(Stroke(pen, {{5, 5}}), SizeIs(0));
}

TEST(CapStroker, AClosedFigureHasTwoOutlinesAndNoCaps) {
    const CapStroker pen{.width = 2, .start_cap = CapStroker::e_round_cap};
    const std::vector<Polygon> outlines = Stroke(pen, {{0, 0}, {10, 0}, {10, 10}, {0, 10}}, true);
    EXPECT_THAT(outlines, ElementsAre(Polygon{{-1, -1}, {11, -1}, {11, 11}, {-1, 11}}, SizeIs(4)));
}

TEST(CapStroker, ADashLeavesNoSliverAroundACorner) {
    CapStroker pen{.width = 2};
    pen.dashes.AddPair(10 + 1e-7, 100);
    EXPECT_THAT(Stroke(pen, {{0, 0}, {10, 0}, {10, 10}}), ElementsAre(SizeIs(4)));

    pen.dashes.SetPhase(10 + 1e-6);
    EXPECT_THAT(Stroke(pen, {{0, 0}, {10, 0}}), SizeIs(1)) << "it starts at the very end of the dash, not in the gap";
}

// clang-format on

}  // namespace
}  // namespace vnx::PDF
