#include <gtest/gtest.h>

#include <cmath>

#include "Common/Exception.h"
#include "Common/Polygon.h"

namespace vnx::Common {
namespace {

std::vector<Point> Square(double x, double y, double size) {
    return {
        {x,        y       },
        {x + size, y       },
        {x + size, y + size},
        {x,        y + size}
    };
}

/// Holes run the other way round and count against it.
double GetArea(const Outlines& figure) {
    double twice = 0;
    for (const std::vector<Point>& outline : figure)
        for (size_t i = 0; i < outline.size(); ++i) {
            const Point& from = outline[i];
            const Point& to = outline[(i + 1) % outline.size()];
            twice += from.x * to.y - to.x * from.y;
        }
    return twice / 2;
}

TEST(Polygon, CombinesAreas) {
    using enum PolygonOperation;
    const Outlines ten = {Square(0.5, 0.5, 10)}, five = {Square(8.5, 0.5, 5)}, inner = {Square(2, 2, 1)};
    const struct {
        const char* what;
        PolygonOperation operation;
        const Outlines &a, &b;
        double area;
        size_t outlines;
    } cases[] = {
        {"union",               e_union,        ten,   five,  115, 1},
        {"difference",          e_difference,   ten,   five,  90,  1},
        {"intersection",        e_intersection, ten,   five,  10,  1},
        {"exclusive or",        e_exclusive_or, ten,   five,  105, 1},
        {"a hole",              e_difference,   ten,   inner, 99,  2},
        {"nothing left",        e_difference,   inner, ten,   0,   0},
        {"union with nothing",  e_union,        ten,   {},    100, 1},
        {"nothing with itself", e_union,        {},    {},    0,   0}
    };
    for (const auto& c : cases) {
        const Outlines result = CombinePolygons(c.operation, c.a, c.b);
        EXPECT_NEAR(GetArea(result), c.area, 1e-6) << c.what;
        EXPECT_EQ(result.size(), c.outlines) << c.what;
    }
}

TEST(Polygon, FillsByTheRuleOfEachFigure) {
    const Outlines nested = {Square(0, 0, 10), Square(2, 2, 5)};
    EXPECT_NEAR(GetArea(CombinePolygons(PolygonOperation::e_union, nested, {})), 100, 1e-6);
    EXPECT_NEAR(GetArea(CombinePolygons(PolygonOperation::e_union, nested, {}, PolygonFill::e_even_odd)), 75, 1e-6);
}

TEST(Polygon, TakesAnySizeThatIsFinite) {
    for (const double size : {1e-30, 1.0, 1e100}) {
        const Outlines half =
            CombinePolygons(PolygonOperation::e_intersection, {Square(0, 0, size)}, {Square(0, -size / 2, size)});
        EXPECT_NEAR(GetArea(half) / size / size, 0.5, 1e-6) << size;
    }
    EXPECT_THROW(CombinePolygons(PolygonOperation::e_union,
                                 {
                                     {{0, 0}, {1, 0}, {0, NAN}}
    },
                                 {}),
                 Exception);
}

}  // namespace
}  // namespace vnx::Common
