#include <cmath>

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"
#include "Filters/FilterReader.h"
#include "FontSupport/Sfnt.h"
#include "PDF/ElementReader.h"
#include "Support/Bytes.h"
#include "Support/DocChecks.h"
#include "Support/MakeXps.h"
#include "Support/TestFonts.h"
#include "XPS/URI.h"
#include "XPS2PDF/GlyphConverter.h"
#include "XPS2PDF/XPS2PDFConverter.h"

namespace vnx::xps2pdf {
namespace {

using namespace vnx::Test;

std::string MakeGlyphs(const std::string& attributes, const std::string& font = "/mono.ttf") {
    return "<Glyphs Fill='#000000' FontUri='" + font + "' FontRenderingEmSize='10' OriginX='50' OriginY='50' " +
           attributes + "/>";
}

void Convert(PDF::PDFDoc& doc, const std::vector<std::string>& pages, Parts parts = {}) {
    parts["/mono.ttf"] = ReadFile(FontPath("DejaVu Sans Mono"));  // each glyph is 6.02 wide at this size
    parts["/sans.ttf"] = ReadFile(FontPath("DejaVu Sans"));
    xps::Package package(Input(MakeXps(pages, parts)));
    XPS2PDFConverter::Convert(doc, package);
}

/// Where each character stands on the page, in its units from the upper left corner, rounded.
std::string GetPlaces(const PDF::Page& page) {
    std::string places;
    PDF::ElementReader reader;
    reader.Begin(page);
    while (const PDF::Element* const element = reader.Next()) {
        for (const PDF::CharData& character : element->GetChars()) {
            if (element->GetType() != PDF::Element::e_text)
                break;
            const Point place = (element->GetCTM() * element->GetTextMatrix()).Mult(Point{character.x, character.y});
            places += std::to_string(std::lround(place.x / 0.75)) + "," +
                      std::to_string(std::lround(100 - place.y / 0.75)) + " ";
        }
    }
    return places;
}

TEST(GlyphConverter, PlacesGlyphsWhereTheElementWantsThem) {
    const std::pair<const char*, const char*> cases[] = {
        {"UnicodeString='abc'",                                           "50,50 56,50 62,50 "},
        {"UnicodeString='abc' Indices=',100;,50'",                        "50,50 60,50 65,50 "},
        {"UnicodeString='abc' Indices=';,,20,-40;'",                      "50,50 58,54 62,50 "},
        {"UnicodeString='abc' Indices=',,30'",                            "53,50 56,50 62,50 "},
        {"UnicodeString='a' Indices=';,50;,50;68'",                       "50,50 56,50 "      },
        {"UnicodeString='abc' BidiLevel='1'",                             "44,50 38,50 32,50 "},
        {"UnicodeString='abc' BidiLevel='1' Indices=',100;,,20'",         "44,50 32,50 28,50 "},
        {"UnicodeString='abc' BidiLevel='2'",                             "50,50 56,50 62,50 "},
        {"UnicodeString='aaaaaaaaaaa' StyleSimulations='BoldSimulation'",
         "50,50 56,50 62,50 69,50 75,50 81,50 87,50 94,50 100,50 106,50 112,50 "              },
 // An em box is 10.0 high, 2.4 of it below the baseline; each glyph lies on its back, half its width below.
        {"UnicodeString='ab' IsSideways='true'",                          "58,53 68,53 "      },
        {"UnicodeString='ab' IsSideways='true' Indices=',200,,10'",       "58,52 78,53 "      },
    };
    for (const auto& [attributes, expected] : cases) {
        PDF::PDFDoc doc;
        Convert(doc, {MakeGlyphs(attributes)});
        EXPECT_EQ(GetPlaces(doc.GetPage(1)), expected) << attributes;
    }
}

TEST(GlyphConverter, KeepsTheTextOfGlyphs) {
    PDF::PDFDoc doc;
    // Glyph 5038 has another text of its own in the second package, whose font is the same.
    Convert(doc, {MakeGlyphs("UnicodeString='office' Indices=';(3:1)5038'", "/sans.ttf"),
                  MakeGlyphs("UnicodeString='&#x1F600;a'", "/sans.ttf"), MakeGlyphs("UnicodeString='{}{R&amp;D'"),
                  MakeGlyphs("UnicodeString='bold' StyleSimulations='BoldSimulation'")});
    Convert(doc, {MakeGlyphs("UnicodeString='soft' Indices=';;(2:1)5038'", "/sans.ttf")});
    const TempFolder folder;
    SaveIn(folder, doc);
    EXPECT_EQ(CheckedWords(folder / "saved.pdf"), "office 😀a {R&D bold soft");
}

TEST(GlyphConverter, ReadsGlyphsWithoutTextByTheFontsOwnCharacters) {
    PDF::PDFDoc doc;
    Convert(doc, {MakeGlyphs("Indices='36;37'")});
    const TempFolder folder;
    SaveIn(folder, doc);
    EXPECT_EQ(CheckedWords(folder / "saved.pdf"), "AB");
}

/// That of the page's only font.
std::vector<uint8_t> ReadEmbeddedProgram(PDF::PDFDoc& doc) {
    std::vector<uint8_t> program;
    for (const auto [name, font] : doc.GetPage(1).GetResourceDict()->FindObj("Font")->Entries())
        program = Filters::ReadAll(*PDF::Font(font).GetDescendant().GetEmbeddedFont()->GetDecodedStream());
    return program;
}

TEST(GlyphConverter, EmbedsAllGlyphsAndNothingThatArrangesThem) {
    PDF::PDFDoc doc;
    Convert(doc, {MakeGlyphs("UnicodeString='a'", "/sans.ttf")});
    const std::vector<uint8_t> program = ReadEmbeddedProgram(doc);
    std::map<std::string_view, size_t> sizes, original_sizes;
    for (const auto& [tag, data] : FontSupport::Sfnt::ReadTables(program, 0))
        sizes[tag] = data.size();
    const std::string original = ReadFile(FontPath("DejaVu Sans"));
    for (const auto& [tag, data] : FontSupport::Sfnt::ReadTables(Common::AsBytes(original), 0))
        original_sizes[tag] = data.size();
    EXPECT_EQ(sizes["glyf"], original_sizes["glyf"]);
    EXPECT_GT(original_sizes["GPOS"], 0);
    EXPECT_FALSE(sizes.contains("GPOS"));
}

TEST(GlyphConverter, LeavesTablesThatLieOnEachOtherWhereTheyAre) {
    std::string font = ReadFile(FontPath("DejaVu Sans"));
    std::vector<uint8_t> whole_file;
    Common::AppendBigEndian(whole_file, font.size(), 8);  // from its start
    font.replace(font.find("name") + 8, 8, Common::AsText(whole_file));
    PDF::PDFDoc doc;
    Convert(doc,
            {
                MakeGlyphs("UnicodeString='a'", "/piled.ttf")
    },
            {{"/piled.ttf", font}});
    EXPECT_EQ(ReadEmbeddedProgram(doc).size(), font.size());
}

TEST(GlyphConverter, KeepsPostScriptGlyphsThatStandAnywhereInALine) {
    PDF::PDFDoc doc;
    Convert(doc,
            {
                MakeGlyphs("UnicodeString='serif' Indices=',44;,50;,41'", "/serif.otf")
    },
            {{"/serif.otf", ReadFile(FontPath("P052"))}});
    const TempFolder folder;
    SaveIn(folder, doc);
    EXPECT_EQ(CheckedWords(folder / "saved.pdf"), "serif");
}

TEST(GlyphConverter, ReadsHiddenFontsAndReplacesLostOnes) {
    std::string font = ReadFile(FontPath("DejaVu Sans"));
    const std::string name = "/00112233-4455-6677-8899-AABBCCDDEEFF.odttf";
    xps::DeobfuscateFont({reinterpret_cast<uint8_t*>(font.data()), font.size()}, name);
    PDF::PDFDoc doc;
    const std::string page = "<Canvas RenderTransform='1,0,0,1,0,-20'>" +
                             MakeGlyphs("UnicodeString='lost' Indices='7,22;999;8'", "/lost.ttf") + "</Canvas>" +
                             MakeGlyphs("UnicodeString='found'", name) + "<Canvas RenderTransform='1,0,0,1,0,20'>" +
                             MakeGlyphs("UnicodeString='plain'", "/plain.odttf") + "</Canvas>";
    Convert(doc,
            {
                page
    },
            {{name, font}, {"/plain.odttf", ReadFile(FontPath("DejaVu Sans"))}});
    const TempFolder folder;
    SaveIn(folder, doc);
    EXPECT_EQ(CheckedWords(folder / "saved.pdf"), "lost found plain");
    const std::vector<SDF::DamageNote> notes = SDF::GetDamageNotes(doc.GetSDFDoc());
    ASSERT_EQ(notes.size(), 1);
    EXPECT_THAT(notes[0].ToString(), testing::HasSubstr("Invalid font part /lost.ttf"));
}

}  // namespace
}  // namespace vnx::xps2pdf
