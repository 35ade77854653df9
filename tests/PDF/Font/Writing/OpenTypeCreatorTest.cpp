#include "../FontFixture.h"
#include "Filters/FilterReader.h"
#include "FontSupport/Sfnt.h"
#include "PDF/Font/Writing/HtmlOpenTypeCreator.h"
#include "Support/Run.h"

namespace vnx::CFF {
namespace {

using namespace Test;

std::vector<uint8_t> Write(OpenTypeCreator& creator, std::u16string_view text) {
    pdf2xps::XPSFont used;
    used.index = 7;
    for (const char16_t character : text) {
        used.first_use_order.push_back(character & 0x7F);
        used.chars[character & 0x7F].cmap_code = character;
    }
    return Filters::ReadAll(*creator.CreateFont(TestFont("/Subtype /Type1 /BaseFont /Helvetica").font, used));
}

/// What an independent reader makes of a Python expression about the font `f`, having checked all its tables.
std::string Inspect(const std::vector<uint8_t>& font, const std::string& expression) {
    const TempFolder folder;
    const auto outcome =
        RunProgram({"/usr/bin/python3", "-c",
                    "import sys; from fontTools.ttLib import TTFont; f = TTFont(sys.argv[1], checkChecksums=2); "
                    "f.ensureDecompiled(); print(" +
                        expression + ")",
                    folder.Write("font.otf", AsText(font))});
    return outcome.status == 0 ? outcome.output : outcome.errors;
}

TEST(OpenTypeCreator, WritesAFontThatOthersRead) {
    OpenTypeCreator creator;
    EXPECT_TRUE(Write(creator, u"\uFFFD").empty()) << "nothing for the cmap; and nothing may be left of it";
    const auto file = Write(creator, u"HAB-");
    EXPECT_EQ(FontSupport::Sfnt::Checksum(file), 0xB1B0AFBA);
    EXPECT_EQ(Inspect(file,
                      "f['name'].getDebugName(6), [(chr(c), f.getGlyphID(g), f['hmtx'][g][0]) for c, g in "
                      "f.getBestCmap().items()]"),
              "Generic7-Regular [('-', 4, 333), ('A', 2, 667), ('B', 3, 667), ('H', 1, 722)]\n");

    const TestFont embedded("/Subtype /TrueType /Encoding /WinAnsiEncoding /FontDescriptor << /FontFile3 3 0 R >>",
                            {Stream("", AsText(file))});
    EXPECT_EQ(InkOf(embedded.font, 'B'), InkOf(TestFont("/Subtype /Type1 /BaseFont /Helvetica").font, 'B'));
}

TEST(OpenTypeCreator, WebFontsAreAnEmHigh) {
    OpenTypeCreator plain;
    HtmlOpenTypeCreator web;
    const char* heights = "f['head'].yMin > 0, f['hhea'].ascent == 1000, f['OS/2'].usWinDescent";
    EXPECT_EQ(Inspect(Write(plain, u"-"), heights), "True False 0\n");
    EXPECT_EQ(Inspect(Write(web, u"-"), heights), "False True 0\n");
}

TEST(OpenTypeCreator, HoldsMoreCharactersThanTheShortCmap) {
    OpenTypeCreator creator;
    creator.AddGlyph(u'\uFFFD', 800, {});
    for (int i = 1; i <= 8000; ++i)
        creator.AddGlyph(static_cast<char16_t>(2 * i), i, {});
    const auto file = creator.BuildFont("A-Regular", "A", 1000);
    EXPECT_EQ(Inspect(file, "f['cmap'].tables[0].format, f['hmtx'][f.getBestCmap()[16000]][0]"), "12 8000\n");
}

}  // namespace
}  // namespace vnx::CFF
