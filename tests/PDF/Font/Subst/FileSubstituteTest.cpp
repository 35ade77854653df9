#include "../FontFixture.h"
#include "PDF/Corvix.h"
#include "Support/TestFonts.h"

namespace vnx::PDF::Fnt {
namespace {

using namespace Test;

TEST(FileSubstitute, IsWhatTheHostRegistered) {
    // A registration lasts as long as the process, so it is of a family that no other test names.
    ASSERT_TRUE(Corvix::AddFontSubst("HostFont", UString::FromUtf8(FontPath("DejaVu Serif"))));
    const TestFont font("/Subtype /TrueType /BaseFont /HostFont /FirstChar 72 /Widths [278]");
    EXPECT_EQ(font->GetUnitsPerEm(), 2048);
    EXPECT_EQ(font->GetSubstGlyphWidth('H'), 872u);
    EXPECT_NEAR(InkOf(font.font, 'H').Width(), 278, 0.01);
}

}  // namespace
}  // namespace vnx::PDF::Fnt
