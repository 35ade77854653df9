#include <gtest/gtest.h>

#include "FontSupport/SystemFontLookup.h"
#include "Platform/SystemFonts.h"
#include "Support/TestFonts.h"

namespace vnx::FontSupport {
namespace {

using namespace Test;

TEST(SystemFontLookup, FindsTheFileOfAName) {
    const auto path = [](const std::string& name) {
        return SystemFontLookup::FindFontFile(UString::FromUtf8(name))->path;
    };
    EXPECT_EQ(path(MakeFaceKey("Arial", true, true)), Platform::SystemFonts::FindFamily("Arial", 700, true)->path);
    EXPECT_EQ(path("Liberaton Serif"), FontPath("Liberation Serif")) << "the closest name";
    EXPECT_EQ(path(std::string(80, '#')), FontPath("Arial")) << "none is close";
    EXPECT_EQ(SystemFontLookup::FindFontFile("WenQuanYi Zen Hei Mono")->index, 1);
    EXPECT_FALSE(SystemFontLookup::FindInstalledFontFile(""));
}

TEST(SystemFontLookup, ComparesNames) {
    EXPECT_EQ(SystemFontLookup::FontNameDistance(u"Arial", u"arial"), 2u);
    EXPECT_EQ(SystemFontLookup::FontNameDistance(u"", u"abc"), 3u);
    EXPECT_TRUE(SystemFontLookup::IsSymbolFontName(u"Wingdings 2"));
    EXPECT_FALSE(SystemFontLookup::IsSymbolFontName(u"Symbola"));
}

}  // namespace
}  // namespace vnx::FontSupport
