#include "Convert/Convert.h"
#include "PDF/Font/MissingLetters.h"
#include "PDF/Optimizer.h"
#include "PDF/PDFA/PDFACompliance.h"
#include "PDF/PDFDraw.h"
#include "SDF/Damage.h"
#include "Support/Bytes.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

constexpr const char* e_simple_font = "/Subtype /Type1 /BaseFont /Arial /Encoding <</Differences [65 /";
constexpr const char* e_composite_font =
    "/Subtype /Type0 /BaseFont /Mincho /Encoding /Identity-H /DescendantFonts [<</Subtype /CIDFontType2 "
    "/CIDSystemInfo <</Registry (Adobe) /Ordering (Identity)>> /FontDescriptor <</Type /FontDescriptor>>>>]";

/// U+0378 is no character yet: no font has it.
std::vector<std::string> MakeFileWith(const std::string& text, const std::string& font) {
    return OnePage("BT /F 9 Tf 9 9 Td " + text + " Tj ET", "/Font <</F <<" + font + ">>>>");
}

TEST(MissingLetters, AreNotedOnceAndBlanksAreNot) {
    const std::string descendant = "/Subtype /CIDFontType2 /BaseFont /Arial";
    const std::string simple = e_simple_font, composite = e_composite_font;
    const struct {
        const char* what;
        std::string text, font;
        size_t notes;
    } cases[] = {
        {"letters",                  "(AAB)",          simple + "uni0378 /uni0379]>>", 1},
        {"a private sign",           "(A)",            simple + "uniEABC]>>",          1},
        {"blanks",                   "(AB)",           simple + "uni3000 /space]>>",   0},
        {"what joins letters",       "(AB)",           simple + "uni200D /uniFE0F]>>", 0},
        {"the blank of symbols",     "(A)",            simple + "uniF020]>>",          0},
        {"glyphs without a text",    "<0E5A>",         composite,                      1},
        {"blanks without a text",    "<000000010003>", composite,                      0},
        {"letters that aren't seen", "3 Tr (A)",       simple + "uni0378]>>",          0},
        {"no composite font",        "(A B)",          descendant,                     0},
    };
    for (const auto& c : cases) {
        const auto doc = MakeDoc(MakeFileWith(c.text, c.font));
        PDFDraw draw(30);
        draw.SetErrorReportProc([](const char* message, void*) { ADD_FAILURE() << message; }, nullptr);
        draw.GetBitmap(doc->GetPage(1));
        PDFDraw(60).GetBitmap(doc->GetPage(1));
        EXPECT_EQ(SDF::GetDamageNotes(doc->GetSDFDoc()).size(), c.notes) << c.what;
    }
}

TEST(MissingLetters, AreNotedOnEveryWayOut) {
    const TempFolder folder;
    const auto path = [&](const char* name) { return UString::FromUtf8(folder / name); };
    const struct {
        const char* what;
        std::function<void(PDFDoc&)> write;
    } ways[] = {
        {"XPS",       [&](PDFDoc& doc) { Convert::ToXps(doc, path("a.xps")); }},
        {"SVG",       [&](PDFDoc& doc) { Convert::ToSvg(doc, path("a.svg")); }},
        {"HTML",      [&](PDFDoc& doc) { Convert::ToHtml(doc, path("html")); }},
        {"metafiles", [&](PDFDoc& doc) { Convert::ToEmf(doc, path("a.emf")); }},
    };
    const std::string font = std::string(e_simple_font) + "uni0378]>>";
    for (const auto& way : ways) {
        for (const bool is_seen : {true, false}) {
            const auto doc = MakeDoc(MakeFileWith(is_seen ? "(AB)" : "3 Tr (A)", font));
            way.write(*doc);
            EXPECT_EQ(SDF::GetDamageNotes(doc->GetSDFDoc()).size(), is_seen ? 1u : 0u) << way.what << is_seen;
        }
    }

    const auto doc = MakeDoc(MakeFileWith("(AB)", font));
    OptimizerSettings settings;
    settings.m_text_settings.EmbedFonts(true);
    Optimizer::Optimize(*doc, settings);
    EXPECT_EQ(SDF::GetDamageNotes(doc->GetSDFDoc()).size(), 1u);
    const std::string file = MakeFile(MakeFileWith("(AB)", font));
    const PDFA::PDFACompliance archived(true, AsBytes(file), nullptr, SDF::PDFA::e_Level2B);
    EXPECT_EQ(SDF::GetDamageNotes(archived.GetSDFDoc()).size(), 1u);
}

}  // namespace
}  // namespace vnx::PDF
