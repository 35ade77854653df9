#include "../FontFixture.h"
#include "PDF/Font/Writing/PDF2XPSFontMap.h"
#include "Support/Files.h"
#include "Support/TestFonts.h"

namespace vnx::pdf2xps {
namespace {

using namespace Test;
using namespace std::string_literals;

/// A composite font with two-byte codes, whose text the CMap gives.
TestFont WithText(const std::string& to_unicode) {
    return Composite("/Encoding /Identity-H /ToUnicode 3 0 R", "/FontDescriptor << >>",
                     {Stream("", "begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange " + to_unicode)});
}

TEST(PDF2XPSFontMap, ChoosesCodesThatBrowsersShowAsTheyAre) {
    const TestFont font = WithText(
        "8 beginbfchar <0041> <0041> <0042> <0041> <0043> <00660069> <0044> <05D0> <0045> <0E33> <0046> <0301>"
        "<0047> <D83DDE00> <0048> <00A0> endbfchar");
    PDF2XPSFontMap fonts;
    const struct {
        const char* what;
        uint32_t code;
        std::u16string text;
        char16_t cmap_code;
    } cases[] = {
        {"a letter",            0x41, u"A",      u'A'     },
        {"the same once more",  0x42, u"A",      0xE002   },
        {"a ligature",          0x43, u"fi",     0xFB01   },
        {"Hebrew",              0x44, u"א",     0xE004   },
        {"Thai",                0x45, u"ำ",    0xE005   },
        {"a combining accent",  0x46, u"\u0301", 0xE006   },
        {"beyond 16 bits",      0x47, u"😀",   0xE007   },
        {"an invisible blank",  0x48, u"\u00A0", u'\u00A0'},
        {"a code without text", 0x50, u" ",      0xE009   },
    };
    for (const auto& c : cases) {
        const auto [output, record] = fonts.AddChar(font.font, c.code, 2);
        EXPECT_EQ(record.text, c.text) << c.what;
        EXPECT_EQ(record.cmap_code, c.cmap_code) << c.what;
        EXPECT_EQ(record.IsSubstituted(), c.text != std::u16string(1, c.cmap_code)) << c.what;
        EXPECT_EQ(&fonts.AddChar(font.font, c.code, 2).record, &record) << c.what;
        EXPECT_EQ(record.glyph_index, output.first_use_order.size()) << c.what;
    }
    EXPECT_EQ(fonts.GetFonts().size(), 1u);

    PDF2XPSFontMap blind({.ignores_tounicode = true});
    EXPECT_EQ(blind.AddChar(font.font, 0x42, 2).record.text, u"B");
}

TEST(PDF2XPSFontMap, KeepsBlanksOfTwoWidthsApart) {
    const TestFont font(
        "/Subtype /Type1 /BaseFont /Helvetica /FirstChar 31 /LastChar 32 /Widths [900 278] "
        "/Encoding << /BaseEncoding /WinAnsiEncoding /Differences [31 /uni0020] >>");
    PDF2XPSFontMap fonts;
    EXPECT_NE(fonts.AddChar(font.font, 31).record.cmap_code, u' ');
    EXPECT_EQ(fonts.AddChar(font.font, ' ').record.cmap_code, u' ');
}

TEST(PDF2XPSFontMap, BeginsASuccessorWhenAFontIsFull) {
    const TestFont font = WithText("1 beginbfrange <0000> <FFFF> <00670000> endbfrange");
    PDF2XPSFontMap fonts;
    std::map<std::pair<uint32_t, char16_t>, uint32_t> codes;
    for (uint32_t code = 0; code < 7000; ++code) {
        const auto [output, record] = fonts.AddChar(font.font, code, 2);
        EXPECT_TRUE(codes.emplace(std::pair(output.index, record.cmap_code), code).second) << code;
    }
    EXPECT_EQ(fonts.GetFonts().size(), 2u);
    EXPECT_EQ(fonts.GetFonts()[0]->chars.size(), 6400u);
}

TEST(PDF2XPSFontMap, AWrittenFontTakesNoMoreCharacters) {
    const TestFont font("/Subtype /Type1 /BaseFont /Helvetica"), other("/Subtype /Type1 /BaseFont /Courier");
    PDF2XPSFontMap fonts;
    XPSFont& first = fonts.AddChar(font.font, 'a').font;
    EXPECT_EQ(fonts.PopPending(), &first);
    EXPECT_EQ(fonts.PopPending(), nullptr);
    EXPECT_EQ(&fonts.AddChar(font.font, 'a').font, &first);

    const auto successor = fonts.AddChar(font.font, 'b');
    EXPECT_EQ(successor.font.index, 1u);
    EXPECT_EQ(successor.record.glyph_index, 1u);
    EXPECT_EQ(&fonts.AddChar(font.font, 'a').font, &successor.font);

    fonts.SetMark();
    fonts.AddChar(other.font, 'a');
    fonts.DiscardSinceMark();
    EXPECT_EQ(fonts.AddChar(other.font, 'a').font.index, 3u) << "a number is not used twice";
    EXPECT_EQ(fonts.PopPending(), &successor.font);
}

TEST(PDF2XPSFontMap, TakesFontsThatDontTellTheirKind) {
    const TestFont plain("/BaseFont /Helvetica"), drawn("/FontMatrix [1 0 0 1 0 0] /CharProcs << >>");
    PDF2XPSFontMap fonts;
    EXPECT_FALSE(fonts.AddChar(plain.font, 'a').font.IsType3());
    EXPECT_TRUE(fonts.AddChar(drawn.font, 'a').font.IsType3());
}

TEST(PDF2XPSFontMap, KeepsOnlyCompletePrograms) {
    const auto embed = [](const std::string& program) {
        return TestFont("/Subtype /TrueType /Encoding /WinAnsiEncoding /FontDescriptor << /FontFile2 3 0 R >>",
                        {Stream("", program)});
    };
    std::string program = ReadFile(FontPath("Liberation Sans"));
    const TestFont complete = embed(program);
    program.replace(program.find("post"), 4, "pest");
    const TestFont incomplete = embed(program);

    PDF2XPSFontMap fonts({.keeps_programs = true});
    uint32_t glyph_index = 0;
    ASSERT_TRUE(complete->GetGlyphIndex('Z', glyph_index));
    const auto kept = fonts.AddChar(complete.font, 'Z');
    EXPECT_TRUE(kept.font.keeps_program);
    EXPECT_EQ(kept.record.glyph_index, glyph_index);
    fonts.PopPending();
    EXPECT_EQ(&fonts.AddChar(complete.font, 'Y').font, &kept.font) << "the whole font is there";

    const auto converted = fonts.AddChar(incomplete.font, 'Z');
    EXPECT_FALSE(converted.font.keeps_program);
    EXPECT_EQ(converted.record.glyph_index, 1u);
}

}  // namespace
}  // namespace vnx::pdf2xps
