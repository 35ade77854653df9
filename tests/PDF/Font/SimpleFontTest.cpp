#include "FontFixture.h"
#include "PDF/Rect.h"
#include "Support/Expect.h"
#include "Support/TestFonts.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using namespace std::string_literals;

TEST(SimpleFont, NamesItsGlyphs) {
    const struct {
        const char *what, *entries;
        int code;
        const char* name;
    } cases[] = {
  // clang-format off
        {"no encoding", "/BaseFont /Helvetica", 39, "quoteright"},
        {"a named one", "/BaseFont /Helvetica /Encoding /MacRomanEncoding", 240, "apple"},
        {"Symbol keeps its own", "/BaseFont /Symbol /Encoding /WinAnsiEncoding", 97, "alpha"},
        {"differences count on", "/Widths [] /Encoding << /Differences [32 /x /y] >>", 33, "y"},
        {"a negative code", "/Widths [] /Encoding << /Differences [300 /b /c -65 /d] >>", 65, "d"},
        {"the base shows through", "/Widths [] /Encoding << /BaseEncoding /WinAnsiEncoding /Differences [/x] >>",
         128, "Euro"},
  // clang-format on
    };
    for (const auto& c : cases)
        EXPECT_STREQ(TestFont("/Subtype /Type1 "s + c.entries)->GetEncoding()[c.code], c.name) << c.what;
    EXPECT_FAILS(TestFont("/Subtype /Type1 /Encoding << /Differences [(a)] >>"),
                 "Font has invalid encoding differences.");
}

TEST(SimpleFont, ReadsItsWidths) {
    const TestFont font(
        "/Subtype /Type1 /FirstChar 32 /LastChar 256 /Widths [1 2.5] /FontDescriptor << /MissingWidth 9 >>");
    EXPECT_EQ(font->GetWidth(33), 2.5);
    EXPECT_EQ(font->GetWidth(34), 9);
    EXPECT_EQ(font->GetWidth(256), 0);
    EXPECT_FAILS(TestFont("/Subtype /Type1 /FirstChar 256 /Widths []"), "Font has invalid advance widths.");
    EXPECT_EQ(TestFont("/Subtype /TrueType /BaseFont /DejaVuSans")->GetWidth('A'), 684)
        << "without any, the substitute's";
}

TEST(SimpleFont, ReadsCharactersFromGlyphNames) {
    const struct {
        const char* name;
        std::u16string text;
    } cases[] = {
        {"Euro",        u"€"       },
        {"uni20AC",     u"€"       },
        {"uni20ac",     u"?\uE041"   },
        {"u1F600",      u"\U0001F600"},
        {"Agravesmall", u"à"        },
        {"a.alt",       u"a"         },
        {"f_f_i",       u"\uFB03"    },
        {"T_h",         u"Th"        },
        {"T_x1",        u"?\uE041"   },
        {"G42",         u"B"         },
        {"g36",         u"B"         },
        {"a66",         u"B"         },
        {".notdef",     u"?\uE041"   },
    };
    for (const auto& c : cases) {
        const TestFont font("/Subtype /Type1 /Widths [] /Encoding << /Differences [65 /"s + c.name + "] >>");
        EXPECT_EQ(TextOf(font.font, 65), c.text) << c.name;
    }
    EXPECT_EQ(TextOf(TestFont("/Subtype /Type1 /BaseFont /ZapfDingbats").font, '4'), u"✔");
}

TEST(SimpleFont, ToUnicodeGoesBeforeGlyphNames) {
    const TestFont font("/Subtype /Type1 /BaseFont /Helvetica /ToUnicode 3 0 R",
                        {Stream("", "2 beginbfchar <41> <006600660069> <42> <F761> endbfchar")});
    EXPECT_EQ(TextOf(font.font, 'A'), u"ffi");
    EXPECT_EQ(TextOf(font.font, 'A', 2), u"ff");
    EXPECT_EQ(TextOf(font.font, 'B'), u"a");
    EXPECT_EQ(TextOf(font.font, 'C'), u"C");
    EXPECT_EQ(TextOf(font.font, 1), u"\x01");
    EXPECT_EQ(TextOf(font.font, 256), u"?\uFFFD");
    EXPECT_GT(InkOf(font.font, 'B').y2, 700) << "what is drawn is still the capital";
}

TEST(TrueTypeFont, FindsGlyphsThroughTheRightCharmap) {
    const Charmap unicode{
        3, 1, {{'A', 36}, {0xC4, 37}, {0x2026, 38}, {0x20AC, 39}}
    };
    const Charmap mac{
        1, 0, {{'A', 40}, {0x80, 41}}
    };
    const Charmap symbol{3, 0, {{0xF041, 42}}};
    const struct {
        const char *what, *encoding;
        int flags;
        std::vector<Charmap> charmaps;
        uint32_t code, glyph;
    } cases[] = {
        {"by character",                       "/WinAnsiEncoding",                32, {mac, unicode},         128,  39},
        {"Mac for Mac",                        "/MacRomanEncoding",               32, {mac, unicode},         128,  41},
        {"by the name's Mac code",             "/WinAnsiEncoding",                32, {mac},                  0xC4, 41},
        {"symbolic, by code",                  "/WinAnsiEncoding",                4,  {mac, symbol, unicode}, 'A',  42},
        {"no encoding, by code",               "null",                            32, {mac, symbol},          'A',  42},
        {"only a symbol charmap",              "/WinAnsiEncoding",                32, {symbol},               'A',  42},
        {"the code, for an unknown name",      "<< /Differences [65 /odd] >>",    32, {unicode},              'A',  36},
        {"another ellipsis",                   "<< /Differences [1 /uni22EF] >>", 32, {unicode},              1,    38},
        {"no charmap at all",                  "null",                            4,  {},                     50,   50},
        {"symbolic, the code before the name", "<< /Differences [128 /A] >>",     4,  {mac},                  128,  41},
        {"in the next best charmap",           "/WinAnsiEncoding",                32, {{3, 1, {}}, mac},      0xC4, 41},
        {"nowhere",                            "/WinAnsiEncoding",                32, {unicode},              'Z',  0 },
    };
    for (const auto& c : cases) {
        for (const char* subtype : {"TrueType", "Type1"}) {
            const TestFont font("/Subtype /"s + subtype + " /Widths [] /Encoding " + c.encoding +
                                    " /FontDescriptor << /Flags " + std::to_string(c.flags) + " /FontFile2 3 0 R >>",
                                {Stream("", MakeTrueType(c.charmaps))});
            uint32_t glyph = 0;
            EXPECT_TRUE(font->GetGlyphIndex(c.code, glyph));
            EXPECT_EQ(glyph, c.glyph) << c.what << " in " << subtype;
        }
    }
}

TEST(TrueTypeFont, FallsBackOnTheProgramsGlyphNames) {
    const TestFont font("/Subtype /TrueType /Widths [] /FontDescriptor << /FontFile2 3 0 R >>",
                        {
                            Stream("", MakeTrueType({{3, 0, {{0xF020, 3}}}},
                             true))
    });
    uint32_t glyph = 0;
    EXPECT_TRUE(font->GetGlyphIndex('Z', glyph));
    EXPECT_EQ(glyph, 61u);
    EXPECT_FALSE(font->GetGlyphIndex(300, glyph));
}

TEST(TrueTypeFont, PrefersItsOwnCharmapToOneMadeFromGlyphNames) {
    const TestFont font("/Subtype /TrueType /Widths [] /FontDescriptor << /Flags 4 /FontFile2 3 0 R >>",
                        {
                            Stream("", MakeTrueType({{1, 0, {{'!', 50}}}},
                             true))
    });
    uint32_t glyph = 0;
    EXPECT_TRUE(font->GetGlyphIndex('!', glyph));
    EXPECT_EQ(glyph, 50u);
}

TEST(Type1Font, TakesTheEncodingOfItsProgram) {
    SDF::SDFDoc doc;
    SDF::Obj* dict = doc.CreateIndirectDict();
    dict->PutName("Subtype", "Type1");
    dict->Put("FontDescriptor", Font::Create(doc, Font::e_symbol, true).GetDescriptor());
    const Font font(dict);
    EXPECT_EQ(TextOf(font, 'a'), u"α");
    EXPECT_EQ(font.GetWidth('a'), 631);
    EXPECT_EQ(font.GetEncoding()[1], nullptr);
    uint32_t glyph = 0;
    EXPECT_FAILS(font.GetGlyphIndex(256, glyph), "Invalid charcode");
}

TEST(Type3Font, HandsOutItsProcedures) {
    const TestFont font(
        "/Subtype /Type3 /Widths [] /FontBBox [10 20 0 0] /FontMatrix [2 0 0 2 0 0] "
        "/Encoding << /Differences [65 /square] >> /CharProcs << /square 3 0 R /b 4 0 R >>",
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
