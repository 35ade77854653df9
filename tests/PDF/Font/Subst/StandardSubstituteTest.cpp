#include <gtest/gtest.h>

#include "PDF/Font/Subst/StandardSubstitute.h"
#include "PDF/Font/Subst/StdFontSingleton.h"

namespace vnx::PDF::Fnt {
namespace {

TEST(StandardSubstitute, GoesByTheCharacterInPlaceOfAnotherFont) {
    const auto draw = [](const SubstGlyph& glyph, bool goes_by_names) {
        PathData path;
        return StandardSubstitute(Font::e_helvetica, goes_by_names).GetGlyphPath(glyph, path, true)
                   ? path.points
                   : std::vector<double>();
    };
    PathData capital;
    ASSERT_TRUE(StdFontSingleton::GetGlyphPath(Font::e_helvetica, "A", capital));
    EXPECT_EQ(draw({.code = 'A', .width = 0, .name = "G41"}, false), capital.points) << "a name of its own making";
    EXPECT_EQ(draw({.code = 'A', .width = 0, .name = "a"}, false), capital.points) << "a font of capitals";
    EXPECT_EQ(draw({.code = 36, .is_glyph_index = true, .width = 0}, false), capital.points);
    EXPECT_EQ(draw({.code = 'x', .width = 0, .name = "A"}, true), capital.points) << "the font itself";
    EXPECT_TRUE(draw({.code = 0x65E5, .width = 0}, false).empty());
}

}  // namespace
}  // namespace vnx::PDF::Fnt
