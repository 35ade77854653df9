#include <gtest/gtest.h>

#include <cmath>

#include "Common/Matrix2D.h"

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

}  // namespace
}  // namespace vnx::Common
