#include "FontFixture.h"
#include "PDF/Font/CIDFont.h"
#include "Support/TestFonts.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using namespace std::string_literals;

TEST(CIDFont, ReadsItsMetrics) {
    const auto font =
        Composite("/Encoding /Identity-V",
                  "/DW 555 /W [1 [500 600.5] 10 12 700 1 [900] 20 4294967295 3 7] /W2 [2 [-900 1 2] 5 6 -800 3 4]");
    const std::pair<uint32_t, double> widths[] = {
        {0,     555  },
        {1,     500  },
        {2,     600.5},
        {12,    700  },
        {13,    555  },
        {65535, 3    }
    };
    for (const auto& [cid, width] : widths)
        EXPECT_EQ(font->GetWidth(cid), width) << cid;
    EXPECT_EQ(font->GetMaxWidth(), 700);

    const auto vertical = [&](uint32_t cid) {
        std::array<double, 3> metrics;
        metrics[0] = font->GetVerticalAdvance(cid, metrics[1], metrics[2]);
        return metrics;
    };
    EXPECT_EQ(vertical(2), (std::array<double, 3>{-900, 1, 2}));
    EXPECT_EQ(vertical(6), (std::array<double, 3>{-800, 3, 4}));
    EXPECT_EQ(vertical(0), (std::array<double, 3>{-1000, 277, 880}));
}

TEST(CIDFont, MapsCIDsToGlyphs) {
    const auto font =
        Composite("/Encoding /Identity-H /ToUnicode 5 0 R", "/CIDToGIDMap 4 0 R /FontDescriptor << /FontFile2 3 0 R >>",
                  {Stream("", MakeTrueType({})), Stream("", "\0\0\0\x24\0\3\7"s),
                   Stream("", "1 beginbfchar <0002> <0020> endbfchar")});
    uint32_t glyph = 0;
    EXPECT_TRUE(font->GetGlyphIndex(1, glyph));
    EXPECT_EQ(glyph, 36u);
    EXPECT_FALSE(font->GetGlyphIndex(3, glyph));
    EXPECT_NEAR(InkOf(font.font, 1).y2, 729, 1);
    EXPECT_EQ(font->GetEmbeddedFont(), nullptr);
    EXPECT_EQ(font->GetDescendant().GetEmbeddedFont(), font.doc->GetObj(3));

    auto& descendant = static_cast<Fnt::CIDFont&>(*font->GetDescendant().GetImpl());
    EXPECT_EQ(descendant.GetDefinedCIDs(font.font, false), (std::set<uint32_t>{0, 1, 2}));
    EXPECT_EQ(descendant.GetDefinedCIDs(font.font, true), std::set<uint32_t>{1});
}

}  // namespace
}  // namespace vnx::PDF
