#include <gtest/gtest.h>

#include <cmath>

#include "Common/PlaneGeometry.h"
#include "PDF/Annots/CurveFit.h"

namespace vnx::PDF::Annots {
namespace {

std::vector<BezierSegment> Fit(const std::vector<Point>& samples) {
    std::vector<BezierSegment> segments;
    FitCurve(samples, 4, segments);
    return segments;
}

double GetDistance(Point sample, const std::vector<BezierSegment>& segments) {
    double least = INFINITY;
    for (const auto& [a, b, c, d] : segments) {
        for (double t = 0, s = 1; t <= 1; t += 1 / 512.0, s = 1 - t) {
            const Point on_curve = s * s * s * a + 3 * s * s * t * b + 3 * s * t * t * c + t * t * t * d;
            least = std::min(least, Length(on_curve - sample));
        }
    }
    return least;
}

TEST(CurveFit, FollowsASpiralWithFewSegments) {
    std::vector<Point> samples;
    for (int i = 0; i < 200; ++i)
        samples.push_back(0.5 * i * Point(std::cos(i / 10.0), std::sin(i / 10.0)));
    const std::vector<BezierSegment> segments = Fit(samples);
    EXPECT_LT(segments.size(), 20u);
    Point end = samples.front();
    for (const BezierSegment& segment : segments) {
        EXPECT_EQ(segment[0], end);
        end = segment[3];
    }
    EXPECT_EQ(end, samples.back());
    for (const Point& sample : samples)
        EXPECT_LT(GetDistance(sample, segments), 2.1);
}

TEST(CurveFit, DoesNotBulgeWhereAQuickPenTurns) {
    for (const BezierSegment& segment : Fit({
             {470, 340},
             {474, 355},
             {473, 357},
             {353, 338},
             {343, 305}
    }))
        EXPECT_LT(BoundingBox(segment).y2, 365);
}

TEST(CurveFit, TakesStraightAndStandingPens) {
    const Point origin, spot{3, 4};
    EXPECT_EQ(Fit({
                  origin, Point(1.5, 0), Point(3, 0)
    }),
              std::vector({BezierSegment{origin, Point(1, 0), Point(2, 0), Point(3, 0)}}));
    for (const size_t count : {2, 5})
        EXPECT_EQ(Fit(std::vector(count, spot)), std::vector({
                                                     BezierSegment{spot, spot, spot, spot}
        }));
}

TEST(CurveFit, ALongZigzagNeitherTakesLongNorGoesDeep) {
    std::vector<Point> samples;
    for (int i = 0; i < 200'000; ++i)
        samples.push_back({10.0 * i, i % 2 ? 1.0 * i : -1.0 * i});
    EXPECT_EQ(Fit(samples).back()[3], samples.back());
}

}  // namespace
}  // namespace vnx::PDF::Annots
