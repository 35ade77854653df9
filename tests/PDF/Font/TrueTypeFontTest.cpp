#include "FontFixture.h"
#include "Support/TestFonts.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using namespace std::string_literals;

// clang-format off

TEST(TrueTypeFont, FindsGlyphsThroughTheRightCharmap) {
    const Charmap unicode{3, 1, {{'A', 36}, {0xC4, 37}, {0x2026, 38}, {0x20AC, 39}}};
    const Charmap mac{1, 0, {{'A', 40}, {0x80, 41}}};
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
                        {Stream("", MakeTrueType({{3, 0, {{0xF020, 3}}}}, true))});
    uint32_t glyph = 0;
    EXPECT_TRUE(font->GetGlyphIndex('Z', glyph));
    EXPECT_EQ(glyph, 61u);
    EXPECT_FALSE(font->GetGlyphIndex(300, glyph));
}

TEST(TrueTypeFont, PrefersItsOwnCharmapToOneMadeFromGlyphNames) {
    const TestFont font("/Subtype /TrueType /Widths [] /FontDescriptor << /Flags 4 /FontFile2 3 0 R >>",
                        {Stream("", MakeTrueType({{1, 0, {{'!', 50}}}}, true))});
    uint32_t glyph = 0;
    EXPECT_TRUE(font->GetGlyphIndex('!', glyph));
    EXPECT_EQ(glyph, 50u);
}

// clang-format on

}  // namespace
}  // namespace vnx::PDF
