#include "PDF/Shading/PatternColor.h"
#include "Support/Expect.h"
#include "Support/Resources.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(PatternColor, AnswersOnlyForItsKind) {
    const Resources resources{
        "/PatternType 1 /PaintType 2 /TilingType 2 /BBox [9 8 0 0] /XStep 3 /YStep -4",
        "/PatternType 2 /Matrix [2 0 0 2 5 6] /Shading << /ShadingType 2 /ColorSpace /G /Function /Identity >>",
        "/PatternType 1 /PaintType 3", "/PatternType 1"};
    const PatternColor tiles(resources[2]), gradient(resources[3]);

    EXPECT_EQ(tiles.GetType(), PatternColor::e_uncolored_tiling_pattern);
    EXPECT_EQ(tiles.GetTilingType(), PatternColor::e_no_distortion);
    EXPECT_EQ(tiles.GetBBox(), CommonRect(9, 8, 0, 0));
    EXPECT_EQ(tiles.GetYStep(), -4);
    EXPECT_EQ(tiles.GetMatrix(), Common::Matrix2D());
    EXPECT_FAILS(tiles.GetShading(), "GetShading() can't be applied to this type of pattern.");

    EXPECT_EQ(gradient.GetShading().GetType(), Shading::e_axial_shading);
    EXPECT_EQ(gradient.GetMatrix(), Common::Matrix2D(2, 0, 0, 2, 5, 6));
    EXPECT_FAILS(gradient.GetXStep(), "GetXStep() can't be applied to this type of pattern.");

    EXPECT_EQ(PatternColor::GetType(resources[4]), PatternColor::e_null);
    EXPECT_EQ(PatternColor::GetType(resources[5]), PatternColor::e_colored_tiling_pattern);
    EXPECT_FALSE(PatternColor(nullptr).IsValid());
}

}  // namespace
}  // namespace vnx::PDF
