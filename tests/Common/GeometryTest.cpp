#include <gtest/gtest.h>

#include "Common/ColorPt.h"
#include "Common/CommonRect.h"
#include "Common/HitTest.h"

namespace vnx::Common {
namespace {

void ExpectNear(const Matrix2D& a, const Matrix2D& b) {
    for (const auto field :
         {&Matrix2D::m_a, &Matrix2D::m_b, &Matrix2D::m_c, &Matrix2D::m_d, &Matrix2D::m_h, &Matrix2D::m_v})
        EXPECT_NEAR(a.*field, b.*field, 1e-9);
}

TEST(Matrix2D, AppliesTheRightFactorFirst) {
    EXPECT_EQ((Matrix2D(1, 0, 0, 1, 5, 0) * Matrix2D(2, 0, 0, 2, 0, 0)).Mult({1, 1}), Point(7, 2));
    EXPECT_NEAR(Matrix2D::RotationMatrix(M_PI / 2).Mult({1, 0}).y, -1, 1e-15);
    EXPECT_EQ(Matrix2D(2, 0, 0, 4, 10, 20).Inverse(), Matrix2D(0.5, 0, 0, 0.25, -5, -5));
    EXPECT_EQ(Matrix2D(1, 2, 2, 4, 0, 0).Inverse(), Matrix2D());
    EXPECT_TRUE(Matrix2D(1 + 2.2e-16, 0, 0, 1, 0, 0).IsIdentity());
    EXPECT_FALSE(Matrix2D(1, 0, 0, 1, 1e-300, 0).IsIdentity());
}

TEST(Matrix2D, DecomposesIntoFactorsThatGiveItBack) {
    const struct {
        const char* what;
        Matrix2D matrix;
        double scale_x, scale_y;
    } cases[] = {
  // clang-format off
        {"scaled and moved", {2, 0, 0, 3, 7, 9}, 2, 3},
        {"mirrored", {-2, 0, 0, 3, 0, 0}, -2, 3},
        {"upside down", {2, 0, 0, -3, 0, 0}, 2, -3},
        {"turned", Matrix2D::RotationMatrix(1.2) * Matrix2D(12, 0, 0, 5, 0, 0), 12, 5},
        {"sheared", {1, 0, 1.5, 1, 0, 0}, 0.5, 2},
  // clang-format on
    };
    Matrix2D scale, shear, rotation, translation;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        ASSERT_TRUE(c.matrix.Decompose(scale, shear, rotation, translation));
        ExpectNear(scale, {c.scale_x, 0, 0, c.scale_y, 0, 0});
        ExpectNear(translation * rotation * shear * scale, c.matrix);
    }
    EXPECT_FALSE(Matrix2D::ZeroMatrix().Decompose(scale, shear, rotation, translation));
}

TEST(CommonRect, TakesItsCornersInAnyOrder) {
    CommonRect rect;
    EXPECT_TRUE(rect.IntersectRect({10, 10, 0, 0}, {5, 20, 20, 5}));
    EXPECT_EQ(rect, CommonRect(5, 5, 10, 10));
    EXPECT_FALSE(rect.IntersectRect({0, 0, 10, 10}, {10, 0, 20, 10}));
    EXPECT_EQ(rect, CommonRect());
    EXPECT_TRUE(CommonRect(0, 0, 10, 10).ContainsRect({10, 10, 0, 0}));

    rect.Set(5, 0, 1, 2);
    rect.ExtendToPoint(7, 3);
    EXPECT_EQ(rect, CommonRect(7, 0, 1, 3));
    rect.Set(-1.5, 0.5, 2.5, -0.5);
    rect.RoundToWholeNumbers();
    EXPECT_EQ(rect, CommonRect(-1, 0, 3, 1));
}

TEST(CommonRect, MirroredQuadStillStartsAtItsLowerLeft) {
    CommonRect rect(1, 2, 3, 5);
    Point quad[4];
    RectToQuad(rect, {-1, 0, 0, 1, 0, 0}, quad);
    EXPECT_EQ(quad[0], Point(-3, 2));
    EXPECT_EQ(quad[2], Point(-1, 5));
    EXPECT_EQ(rect, CommonRect(-3, 2, -1, 5));
}

TEST(ColorPt, CopyOfAShrunkColourHasRoomForFour) {
    PDF::ColorPt color(1, 2, 3, 4);
    color.SetColorantNum(6);
    EXPECT_EQ(color.Get(0), 0);
    color.SetColorantNum(2);
    PDF::ColorPt copy = color;
    copy.Set(0, 0, 3, 4);
    EXPECT_EQ(copy.Get(3), 4);
    EXPECT_EQ(copy, color);
    EXPECT_NE(PDF::ColorPt(1, 0, 0, 1), PDF::ColorPt(1));
}

TEST(HitTest, FindsTheNearestPointOfAnEllipse) {
    int iterations = 0;
    double x = 0, y = 0;
    EXPECT_EQ(DistancePointEllipse(0, 5, 4, 2, 1e-8, 32, iterations, x, y), 3);
    EXPECT_NEAR(DistancePointEllipse(-3, 6, 2, 4, 1e-8, 32, iterations, x, y), 3.2065, 1e-4);
    EXPECT_NEAR(x * x / 4 + y * y / 16, 1, 1e-6);
    EXPECT_LT(x, 0);

    const Point square[] = {
        {0,  0 },
        {10, 0 },
        {10, 10},
        {0,  10}
    };
    EXPECT_TRUE(PointInPolygon(square, 5, 5));
    EXPECT_FALSE(PointInPolygon(square, 15, 5));
}

}  // namespace
}  // namespace vnx::Common
