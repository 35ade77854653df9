#include "Common/ByteSpan.h"
#include "FontSupport/Sfnt.h"
#include "PDF/PDFDraw.h"
#include "PDF/Render/PDFAGG/Drawing.h"
#include "Support/TestFonts.h"

namespace vnx::Test {
namespace {

using namespace std::string_literals;

const std::string resources =
    "/Font <</D <</Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats>> "
    "/T <</Type /Font /Subtype /Type3 /FontBBox [0 0 1 1] /FontMatrix [1 0 0 1 0 0] /FirstChar 97 /LastChar 97 "
    "/Widths [2] /Encoding <</Differences [97 /a]>> /CharProcs <</a 5 0 R>> >> >>";

/// The dingbat "n" is a black square; this one lies around (40, 40).
std::string Square(int mode) { return "BT /D 80 Tf 10 10 Td " + std::to_string(mode) + " Tr (n) Tj ET "; }

// clang-format off

TEST(TextPainter, FollowsTheRenderMode) {
    const std::string colors = "1 0 0 rg 0 0 1 RG 8 w ", then_green = "0 1 0 rg 0 0 100 100 re f";
    ExpectDrawings(
        resources,
        {
            {"fill", colors + Square(0), {{40, 40, red}, {40, 8, white}}},
            {"stroke", colors + Square(1), {{40, 40, white}, {40, 8, blue}}},
            {"both", colors + Square(2), {{40, 40, red}, {40, 8, blue}}},
            {"invisible", colors + Square(3), {{40, 40, white}}},
            {"clip", Square(7) + then_green, {{40, 40, green}, {90, 90, white}}},
            {"blanks don't clip", "BT /D 80 Tf 7 Tr ( ) Tj ET " + then_green, {{90, 90, green}}},
            {"too large for the cache", "BT /D 900 Tf -99 50 Td (n) Tj ET", {{40, 60, black}, {40, 40, white}}},
        });
}

TEST(TextPainter, DrawsType3Glyphs) {
    const std::string text = "1 0 0 rg BT /T 10 Tf 10 10 Td (aa) Tj ET ";
    ExpectDrawings(resources,
                   {
                       {"in the text's colour",
                        text,
                        {{15, 15, red}, {25, 15, white}, {35, 15, red}},
                        {Stream("", "2 0 0 0 1 1 d1 0 0 1 1 re f")}},
                       {"invisible", "3 Tr " + text, {{15, 15, white}}, {Stream("", "2 0 d0 0 0 1 1 re f")}},
                       {"in their own", text, {{35, 15, blue}}, {Stream("", "2 0 d0 0 0 1 rg 0 0 1 1 re f")}},
                       {"their clip ends with them",
                        text + "80 80 9 9 re f",
                        {{85, 85, red}},
                        {Stream("", "2 0 d0 0 0 1 1 re W n")}},
                       {"one that shows itself",
                        text,
                        {{15, 15, red}},
                        {Stream("", "2 0 0 0 1 1 d1 0 0 1 1 re f BT /T 1 Tf (a) Tj ET")}},
                   });
}

TEST(TextPainter, GlyphsThatAnotherHasDrawnLookTheSame) {
    const std::string file = MakeFile(OnePage("BT /D 12 Tf 10 10 Td (nut) Tj 3.3 7.1 Td (tun) Tj ET", resources));
    const auto draw = [](const PDF::PDFDoc& doc, double gamma) {
        PDF::PDFDraw draw(72);
        draw.SetGamma(gamma);
        const PDF::PDFDraw::BitmapInfo bitmap = draw.GetBitmap(doc.GetPage(1));
        return std::vector<uint8_t>(bitmap.pixels, bitmap.pixels + bitmap.stride * bitmap.height);
    };
    const PDF::PDFDoc doc(Common::AsBytes(file)), untouched(Common::AsBytes(file));
    const auto first = draw(doc, -1);
    EXPECT_EQ(draw(doc, -1), first);
    EXPECT_NE(draw(doc, 2.5), first);
    EXPECT_EQ(draw(doc, 2.5), draw(untouched, 2.5));
    EXPECT_EQ(draw(untouched, -1), first);
}

TEST(TextPainter, AFontOfAnotherDocumentGetsItsOwnGlyphs) {
    const std::string text = "1 g 0 0 100 100 re f 0 g BT /D 80 Tf 10 10 Td (n) Tj ET";
    Drawing drawing(text, resources);
    drawing.Draw(text, "/Font <</D <</Type /Font /Subtype /Type1 /BaseFont /Courier>> >>");
    drawing.Expect({{60, 60, white}});
}

TEST(TextPainter, DrawsGlyphsThatBeginFarOutside) {
    // With 64 units to the em, "H" is 23 ems high, and its right stem 18 ems from its origin.
    std::string program = MakeTrueType({{1, 0, {{'H', 43}}}});
    const auto tables = FontSupport::Sfnt::ReadTables(Common::AsBytes(program), 0);
    const auto head = std::ranges::find(tables, "head", &FontSupport::Sfnt::Table::tag);
    program.replace(Common::AsText(head->data).data() + 18 - program.data(), 2, "\0\x40"s);
    ExpectDrawings("/Font <</F <</Subtype /TrueType /FirstChar 72 /Widths [750] /FontDescriptor 5 0 R>> >>",
                   {{"a stem", "BT /F 4 Tf -68 0 Td (H) Tj ET", {{8, 50, black}, {50, 50, white}},
                     {"/Type /FontDescriptor /Flags 4 /FontFile2 6 0 R", Stream("", program)}}});
}

// clang-format on

}  // namespace
}  // namespace vnx::Test
