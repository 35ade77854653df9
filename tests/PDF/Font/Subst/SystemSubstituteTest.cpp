#include "../FontFixture.h"
#include "PDF/Font/FontImpl.h"
#include "PDF/Font/Subst/SystemSubstitute.h"
#include "Platform/SystemFonts.h"
#include "Support/Expect.h"
#include "Support/NoDescriptors.h"

namespace vnx::PDF::Fnt {
namespace {

using namespace Test;
using namespace std::string_literals;

TEST(SystemSubstitute, AsksForWhatTheFontDescribes) {
    const auto ask = [](const std::string& entries) {
        return SystemSubstitute::MakeRequest(*TestFont(entries + " /Widths []")->GetImpl());
    };
    const auto named = ask("/BaseFont /ABCDEF+Arial,BoldItalic");
    EXPECT_EQ(std::tuple(named.family, named.weight, named.italic), std::tuple(UString("Arial"), 700, true));
    const auto described = ask("/BaseFont /X /FontDescriptor << /FontFamily (Gill Sans) /FontWeight 1200 >>");
    EXPECT_EQ(std::tuple(described.family, described.weight), std::tuple(UString("GillSans"), 900));

    EXPECT_EQ(ask("/FontDescriptor << /Flags 4 >>").char_set, Platform::SystemFontRequest::e_symbol);
    EXPECT_EQ(ask("/CIDSystemInfo << /Ordering (Korea1) >>").char_set, Platform::SystemFontRequest::e_hangul);
    EXPECT_EQ(ask("/CIDSystemInfo << /Ordering (Korea1) >> /_CharSet 128").char_set, 128);
}

TEST(SystemSubstitute, FitsGlyphsToTheDocumentsWidths) {
    const auto ink = [](int width) {
        return InkOf(
            TestFont("/Subtype /TrueType /BaseFont /DejaVuSans /FirstChar 72 /Widths [" + std::to_string(width) + "]")
                .font,
            'H');
    };
    const CommonRect natural = ink(752);
    EXPECT_NEAR(natural.y2, 729, 1);
    EXPECT_NEAR(ink(376).x2, natural.x2 / 2, 1) << "narrowed";
    EXPECT_NEAR(ink(952).x2, natural.x2 + 100, 1) << "centred";
    EXPECT_NEAR(ink(0).x2, natural.x2, 1) << "an accent's width";
}

TEST(SystemSubstitute, FindsGlyphsOfAnyScript) {
    const TestFont simple(
        "/Subtype /Type1 /BaseFont /Helvetica /FirstChar 1 /Widths [500 500 500 500] "
        "/Encoding << /Differences [1 /afii10017 /f_i /uni65E5 /odd] >>");
    EXPECT_TRUE(simple->IsVisible(1) && simple->IsVisible(2) && simple->IsVisible(3));
    EXPECT_FALSE(simple->IsVisible(4) || simple->IsVisible(' '));
    const TestFont bare("/Subtype /Type1 /BaseFont /Bare /Widths [] /FontDescriptor << /Flags 4 >>");
    for (const uint32_t control : {0x07, 0x7F, 0x81, 0x9D})
        EXPECT_FALSE(bare->IsVisible(control)) << control;

    const TestFont japanese(
        "/Subtype /Type0 /Encoding /90ms-RKSJ-H /DescendantFonts [<< /Subtype /CIDFontType0 /BaseFont /Ryumin "
        "/CIDSystemInfo << /Registry (Adobe) /Ordering (Japan1) >> >>]");
    EXPECT_GT(InkOf(japanese.font, 0x967B).Width(), 800);
}

#ifndef __SANITIZE_ADDRESS__  // it opens files itself
TEST(SystemSubstitute, AFontThatCantBeOpenedNowIsNotMissing) {
    const TestFont font("/Subtype /Type1 /BaseFont /Arial /Widths [] /Encoding << /Differences [1 /H /uni65E5] >>");
    EXPECT_TRUE(font->IsVisible(1));
    {
        const NoDescriptors none;
        EXPECT_FAILS(font->IsVisible(2), "Too many open files");
    }
    EXPECT_TRUE(font->IsVisible(2));
}
#endif

TEST(SystemSubstitute, DrawsCapitalsForAFontOfCapitals) {
    const TestFont font("/Subtype /Type1 /BaseFont /Caps /Widths [] /FontDescriptor << /Flags 65568 >>");
    EXPECT_EQ(InkOf(font.font, 'g'), InkOf(font.font, 'G'));
}

TEST(SystemSubstitute, KnowsWhatAbsentFontsMean) {
    const auto ink = [](const std::string& name, const std::string& entries, uint32_t code) {
        return InkOf(
            TestFont("/Subtype /Type0 /Encoding /Identity-H " + entries +
                     " /DescendantFonts [<< /Subtype /CIDFontType2 /FontDescriptor << >> /BaseFont /" + name + " >>]")
                .font,
            code);
    };
    const auto character = [&](char16_t unicode) { return ink("Arial", "/ToUnicode /Identity-H", unicode); };
    EXPECT_EQ(ink("Arial", "", 36), character(u'A'));
    EXPECT_EQ(ink("Arial", "", 570), character(u'А'));
    EXPECT_EQ(ink("Arial", "", 3000), CommonRect());
    EXPECT_EQ(ink("SymbolMT", "/ToUnicode /Identity-H", 0xF0B7), character(u'•'));
    EXPECT_EQ(ink("Wingdings-Regular", "/ToUnicode /Identity-H", 0xF0FC), character(u'✓'));
    EXPECT_EQ(ink("Wingdings-Regular", "/ToUnicode /Identity-H", 0xF061), character(u'♋'));
}

}  // namespace
}  // namespace vnx::PDF::Fnt
