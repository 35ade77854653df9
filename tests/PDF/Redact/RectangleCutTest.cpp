#include <gtest/gtest.h>

#include <random>

#include "PDF/Redact/RectangleCut.h"

namespace vnx::PDF::Redact {
namespace {

using Common::Outlines;

int GetWindingNumber(const Outlines& figure, Point p) {
    int number = 0;
    for (const auto& outline : figure)
        for (size_t i = 0; i < outline.size(); ++i) {
            const Point a = outline[i], b = outline[(i + 1) % outline.size()];
            const double side = (b.x - a.x) * (p.y - a.y) - (p.x - a.x) * (b.y - a.y);
            number += a.y <= p.y && b.y > p.y && side > 0;
            number -= a.y > p.y && b.y <= p.y && side < 0;
        }
    return number;
}

/// Also where corners lie on the border, and lines run along it.
TEST(RectangleCut, KeepsTheWindingNumberOfAllThatStays) {
    std::mt19937 random(1);
    const CommonRect rect(20, 30, 60, 70);
    for (int round = 0; round < 3000; ++round) {
        const int step = round % 3 == 0 ? 10 : 1;
        Outlines figure(1 + random() % 3);
        for (std::vector<Point>& outline : figure)
            for (size_t i = 3 + random() % 12; i > 0; --i)
                outline.push_back(
                    {double(random() % (100 / step + 1) * step), double(random() % (100 / step + 1) * step)});

        const Outlines outside = CutOutside(figure, rect), inside = CutInside(figure, rect);
        for (int i = 0; i < 20; ++i) {
            const Point p{random() % 100 + 0.4371, random() % 100 + 0.6113};
            const int before = GetWindingNumber(figure, p);
            const bool is_within = rect.Contains(p.x, p.y);
            ASSERT_EQ(GetWindingNumber(outside, p), is_within ? 0 : before) << round;
            ASSERT_EQ(GetWindingNumber(inside, p), is_within ? before : 0) << round;
            if (is_within && before != 0) {
                EXPECT_TRUE(ReachesInto(figure, Common::PolygonFill::e_non_zero, rect)) << round;
            }
        }
    }
}

TEST(RectangleCut, TakesNoMorePointsThanItNeeds) {
    const Outlines ring = {
        {{0, 0}, {9, 0}, {9, 9}, {0, 9}},
        {{3, 3}, {3, 6}, {6, 6}, {6, 3}}
    };
    EXPECT_FALSE(ReachesInto(ring, Common::PolygonFill::e_non_zero, {4, 4, 5, 5}));
    EXPECT_TRUE(ReachesInto(ring, Common::PolygonFill::e_non_zero, {1, 1, 2, 2}));
    EXPECT_EQ(CutOutside(ring, {1, 1, 2, 2}).size(), 3u);
    EXPECT_EQ(CutInside(ring, {1, 1, 2, 2}).size(), 1u);
}

}  // namespace
}  // namespace vnx::PDF::Redact
