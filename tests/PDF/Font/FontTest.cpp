#include <thread>

#include "Common/ByteOrder.h"
#include "FontFixture.h"
#include "PDF/Font/Font.h"
#include "PDF/Font/Tables/StdFontInfo.h"
#include "PDF/Rect.h"
#include "Support/Expect.h"
#include "Support/TestFonts.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using namespace std::string_literals;

TEST(Font, EmptyHandleFails) {
    const Font font(nullptr);
    EXPECT_EQ(font.GetSDFObj(), nullptr);
    EXPECT_FAILS(font.GetType(), "Bad font");
    EXPECT_FAILS(font.GetAscent(), "Bad font");
}

TEST(Font, HandlesShareOneImplementationPerDictionary) {
    const TestFont first("/Subtype /Type1 /BaseFont /Courier", {"/Subtype /Type1 /BaseFont /Courier"});
    EXPECT_EQ(Font(first.doc->GetObj(2)), first.font);
    EXPECT_NE(Font(first.doc->GetObj(3)).GetSerialNumber(), first->GetSerialNumber());
}

TEST(Font, DoesWithoutASubtype) {
    EXPECT_EQ(TestFont("/BaseFont /Courier")->GetWidth('a'), 600);
    EXPECT_EQ(TestFont("/Encoding /Identity-H /DescendantFonts [<< /CIDSystemInfo << >> /DW 7 >>]")->GetWidth(300), 7);
}

TEST(Font, ReadsItsDescriptor) {
    const TestFont font(
        "/Subtype /OpenType /BaseFont (ABCDEF+X) /Widths [] /FontDescriptor << /Flags 65636 /Ascent 0 "
        "/Descent 250 /FontBBox [100 200 -50 -20] /MissingWidth 7 /FontFamily (Ex) >>");
    EXPECT_EQ(font->GetType(), Font::e_TrueType);
    EXPECT_STREQ(font->GetFamilyName(), "Ex");
    EXPECT_STREQ(font->GetName(), "ABCDEF+X");
    EXPECT_TRUE(font->IsSubsetted() && font->IsItalic() && font->IsAllCap() && !font->IsSymbolic());
    EXPECT_EQ(font->GetAscent(), 950);
    EXPECT_EQ(font->GetDescent(), -250);
    EXPECT_EQ(font->GetBBox(), CommonRect(-50, -20, 100, 200));
    EXPECT_EQ(font->GetWidth(65), 7);
    EXPECT_EQ(TestFont("/Subtype /Type1 /Widths [] /FontDescriptor << /FontBBox [1 /x] >>")->GetBBox(), CommonRect());
}

TEST(Font, StandardFontsHaveEveryGlyphWithItsPublishedWidth) {
    for (int type = 0; type < Font::e_null; ++type) {
        const auto& standard = Fnt::GetBase14Font(static_cast<Font::StandardType1Font>(type));
        for (const char* encoding : {"StandardEncoding", "WinAnsiEncoding", "MacRomanEncoding"}) {
            const TestFont font("/Subtype /Type1 /BaseFont /"s + standard.name + " /Encoding /" + encoding);
            for (uint32_t code = 0; code < 256; ++code) {
                const char* name = font->GetEncoding()[code];
                const auto width = standard.widths.Find(name);
                if (!width || name == "space"s || name == "apple"s)  // that one is a trademark
                    continue;
                EXPECT_EQ(font->GetWidth(code), *width);
                EXPECT_TRUE(font->IsVisible(code)) << standard.name << " " << name;
            }
        }
    }
    const TestFont helvetica("/Subtype /Type1 /BaseFont /Helvetica");
    EXPECT_EQ(helvetica->GetWidth('A'), 667);
    EXPECT_EQ(helvetica->GetWidth('\t'), 278);
    EXPECT_NEAR(InkOf(helvetica.font, 'H').y2, 725, 10);
}

TEST(Font, ReadyMadeOutlinesAreThoseOfThePrograms) {
    SDF::SDFDoc doc;
    for (int i = 0; i < Font::e_null; ++i) {
        const auto type = static_cast<Font::StandardType1Font>(i);
        const Font named = Font::Create(doc, type, false), embedded = Font::Create(doc, type, true);
        for (uint32_t code = 0; code < 256; ++code) {
            EXPECT_TRUE(!named.GetEncoding()[code] || InkOf(named, code) == InkOf(embedded, code)) << i << " " << code;
            EXPECT_TRUE(type >= Font::e_symbol || TextOf(named, code) == TextOf(embedded, code)) << i << " " << code;
            EXPECT_TRUE(!named.GetEncoding()[code] || named.GetWidth(code) == embedded.GetWidth(code))
                << i << " " << code;
        }
    }
}

TEST(Font, UnreadableProgramGivesWayToASubstitute) {
    const TestFont font("/Subtype /Type1 /BaseFont /Helvetica /Widths [] /FontDescriptor << /FontFile 3 0 R >>",
                        {Stream("/Length1 2000000000", "no font")});
    EXPECT_TRUE(font->IsEmbedded());
    EXPECT_TRUE(font->IsVisible('A'));
    EXPECT_FALSE(font->IsEmbedded());
    EXPECT_EQ(font->GetGIDHorzAdvance(1), -1);
}

TEST(Font, ADamagedGlyphIsTakenFromASubstitute) {
    std::string program = ReadFile(FontPath("DejaVu Sans"));
    const auto find_table = [&](const char* tag) {
        return Common::ReadBigEndian(AsBytes(program), program.find(tag) + 8, 4);
    };
    constexpr size_t e_glyph_of_h = 43;
    program[find_table("glyf") + Common::ReadBigEndian(AsBytes(program), find_table("loca") + 4 * e_glyph_of_h, 4)] =
        99;
    const TestFont font("/Subtype /TrueType /BaseFont /Plain /Widths [] /FontDescriptor << /FontFile2 3 0 R >>",
                        {Stream("", program)});
    EXPECT_NEAR(InkOf(font.font, 'H').y2, InkOf(font.font, 'I').y2, 60);
    EXPECT_TRUE(font->IsEmbedded());
}

TEST(Font, TrickyFontKeepsItsSize) {
    const auto ink = [](const char* name) {
        const TestFont font(
            "/Subtype /TrueType /BaseFont /"s + name + " /Widths [] /FontDescriptor << /FontFile2 3 0 R >>",
            {Stream("", ReadFile(FontPath("DejaVu Sans")))});
        return InkOf(font.font, 'H');
    };
    EXPECT_NEAR(ink("MingLiU").y2, ink("Plain").y2, 1);
    EXPECT_NEAR(ink("MingLiU").x2, ink("Plain").x2, 1);
}

TEST(Font, TellsOfItsProgram) {
    // clang-format off
    const TestFont font("/Subtype /TrueType /Widths [] /FontDescriptor << /FontFile2 3 0 R >>",
                        {Stream("", MakeTrueType({{1, 0, {{1, 1}}}, {3, 1, {{'A', 36}, {'C', 38}}}}))});
    // clang-format on
    EXPECT_EQ(font->GetBuiltInWidth('A'), -1) << "not open yet";
    std::vector<uint32_t> codes;
    for (auto code = font->CharCodeBegin(); code != font->CharCodeEnd(); ++code)
        codes.push_back(*code);
    EXPECT_EQ(codes, (std::vector<uint32_t>{'A', 'C'}));

    int count = 0, flags = 0;
    font->GetCmapInfo(count, flags);
    EXPECT_EQ(std::pair(count, flags), std::pair(2, 5));
    EXPECT_EQ(font->GetBuiltInWidth('A'), 1401);
    EXPECT_NEAR(font->GetGIDHorzAdvance(36), 684, 0.1);
    EXPECT_FAILS(font->GetGIDHorzAdvance(60000), "Font does not contain the given glyph index.");
}

TEST(Font, ServesManyThreadsFromItsFirstUse) {
    const TestFont font("/Subtype /TrueType /Widths [] /FontDescriptor << /FontFile2 3 0 R >>",
                        {Stream("", ReadFile(FontPath("DejaVu Sans"))), "/Subtype /Type1 /BaseFont /Times-Italic"});
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i) {
        threads.emplace_back([&] {
            for (const Font& each : {font.font, Font(font.doc->GetObj(4))})
                for (char16_t code = 'a'; code <= 'z'; ++code)
                    EXPECT_TRUE(each.IsVisible(code) && TextOf(each, code)[0] == code);
        });
    }
}

}  // namespace
}  // namespace vnx::PDF
