#include <gtest/gtest.h>

#include "PDF/Font/Subst/SubstFontTable.h"
#include "Platform/SystemFonts.h"
#include "Support/TestFonts.h"

namespace vnx::PDF::Fnt {
namespace {

using namespace Test;

TEST(SubstFontTable, FindsTheNearestStyle) {
    const std::string regular = FontPath("Liberation Sans");
    const std::string bold(Platform::SystemFonts::FindFamily("Liberation Sans", 700, false)->path);
    SubstFontTable table;
    EXPECT_FALSE(table.AddFontSubstEntry("Missing", regular + ".none"));
    EXPECT_TRUE(table.AddFontSubstEntry("One", bold));
    EXPECT_EQ(table.FindFontSubst("LiberationSans")->path, bold) << "the only face so far";
    EXPECT_TRUE(table.AddFontSubstEntry("Two,Bold", regular));
    EXPECT_EQ(table.FindFontSubst("LiberationSans")->path, regular);
    EXPECT_EQ(table.FindFontSubst("ABCDEF+LiberationSans,BoldItalicMT")->path, bold);
    EXPECT_EQ(table.FindFontSubst("Two,Bold")->path, regular);
    EXPECT_FALSE(table.FindFontSubst("Two"));

    EXPECT_TRUE(table.AddFontSubstEntry("Three", FontPath("WenQuanYi Zen Hei")));
    EXPECT_EQ(table.FindFontSubst("WenQuanYiZenHeiMono")->index, 1u);
}

}  // namespace
}  // namespace vnx::PDF::Fnt
