#include "FontFixture.h"
#include "PDF/Rect.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(Type3Font, DoesWithoutWidthsAndMatrix) {
    const TestFont font("/Subtype /Type3 /Encoding << /Differences [65 /a] >> /CharProcs << /a 3 0 R >>",
                        {Stream("", "750 0 d0")});
    EXPECT_EQ(font->GetWidth('A'), 750);
    EXPECT_EQ(font->GetType3FontMatrix().m_a, 0.001);
}

TEST(Type3Font, KnowsItsLettersByTheirCodesWhereTheNamesSayNothing) {
    const TestFont font(
        "/Subtype /Type3 /Widths [] /Encoding << /Differences [109 /x /D2 /a66 /43] >> /CharProcs << >>");
    EXPECT_EQ(TextOf(font.font, 'm'), u"x");
    EXPECT_EQ(TextOf(font.font, 'n'), u"n");
    EXPECT_EQ(TextOf(font.font, 'o'), u"B");
    EXPECT_EQ(TextOf(font.font, 'p'), u"+");
}

TEST(Type3Font, KnowsTheSignsOfTeX) {
    const TestFont font(
        "/Subtype /Type3 /Widths [] /Encoding << /Differences [12 /a12 16 /a16 30 /a30 132 /a132 136 /a136] >> "
        "/CharProcs << >>");
    EXPECT_EQ(TextOf(font.font, 12), u"\uFB01");
    EXPECT_EQ(TextOf(font.font, 16), u"\u201C");
    EXPECT_EQ(TextOf(font.font, 30), u"\uFB03");
    EXPECT_EQ(TextOf(font.font, 132), u"\u2020");
    EXPECT_EQ(TextOf(font.font, 136), u"\u2022");
}

TEST(Type3Font, KnowsTheSignsOfOldTeXTextByItsLigatures) {
    const auto read = [](const std::string& more) {
        const TestFont font(
            "/Subtype /Type3 /Widths [] /Encoding << /Differences [25 /#2319 44 /, 101 /e 123 /{ 127 /#237F " + more +
                "] >> /CharProcs << /, 3 0 R /e 3 0 R /#230C 3 0 R /x 3 0 R >>",
            {Stream("", "")});
        std::u16string text;
        for (const uint32_t code : {12, 25, int{'{'}, int{'}'}, 127})
            text += TextOf(font.font, code);
        return text;
    };
    EXPECT_EQ(read("12 /#230C"), u"\uFB01ß–˝¨");
    EXPECT_EQ(read(""), u"?\uE00C?\uE019{}¨") << "a typewriter font";
    EXPECT_EQ(read("12 /#230C 228 /x"), u"\uFB01?\uE019{}?\uE07F") << "the newer encoding";
}

TEST(Type3Font, DoesntBelieveThatLettersAreControlCharacters) {
    const TestFont font("/Subtype /Type3 /Widths [] /ToUnicode 3 0 R /CharProcs << >>",
                        {Stream("", "1 beginbfrange <63> <63> <000D> endbfrange")});
    EXPECT_EQ(TextOf(font.font, 'c'), u"c");
}

TEST(Type3Font, HandsOutItsProcedures) {
    const TestFont font(
        "/Subtype /Type3 /Widths [] /FontBBox [10 20 0 0] /FontMatrix [2 0 0 2 0 0] "
        "/Encoding << /Differences [65 /blot] >> /CharProcs << /blot 3 0 R /b 4 0 R >>",
        {Stream("", ""), Stream("", "")});
    EXPECT_EQ(font->GetType3GlyphStream('A'), font.doc->GetObj(3));
    EXPECT_EQ(font->GetType3GlyphStream('b'), font.doc->GetObj(4));
    EXPECT_EQ(font->GetType3GlyphStream('B'), nullptr);
    EXPECT_EQ(font->GetBBox(), CommonRect(0, 0, 10, 20));
    EXPECT_EQ(font->GetType3FontMatrix().m_a, 2);
    EXPECT_EQ(TextOf(font.font, 'A'), u"A") << "its name says nothing";
    EXPECT_EQ(TextOf(font.font, 300), u"?\uE12C");
    EXPECT_FAILS(font->GetUnitsPerEm(), "can't be applied to Type3 font.");
}

}  // namespace
}  // namespace vnx::PDF
