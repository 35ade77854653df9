#include <gtest/gtest.h>

#include "PDF/Font/Font.h"
#include "PDF/PDFDoc.h"
#include "PDF/Text/BracketShape.h"
#include "Support/Bytes.h"
#include "Support/MakeDoc.h"
#include "Support/TestFonts.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(BracketShape, GoesByTheGlyph) {
    // In DejaVu Sans, 11 looks like "(", 12 like ")", 62 like "[" and 96 like "}".
    const std::string program = MakeTrueType({
        {3, 1, {{'(', 11}, {')', 11}, {'<', 12}, {']', 62}, {'{', 96}, {'A', 12}}}
    });
    const auto doc = MakeDoc(OnePage(
        "", "/Font << /T 5 0 R >>",
        {"/Type /Font /Subtype /TrueType /BaseFont /T /FirstChar 32 /LastChar 32 /Widths [300] /FontDescriptor 6 0 R "
         "/Encoding /WinAnsiEncoding",
         "/Type /FontDescriptor /FontName /T /Flags 32 /FontFile2 7 0 R",
         Stream("/Length1 " + std::to_string(program.size()), program)}));
    const Font font(doc->GetSDFDoc().GetObj(5));
    const struct {
        char16_t meant, shown;
    } cases[] = {
        {u'(', u'('},
        {u')', u'('},
        {u'<', u'>'},
        {u']', u'['},
        {u'{', u'}'},
        {u'A', u'A'},
    };
    for (const auto& c : cases) {
        std::u16string text(1, c.meant);
        TellShownBracket(font, c.meant, text);
        EXPECT_EQ(text, std::u16string(1, c.shown)) << char(c.meant);
    }
}

}  // namespace
}  // namespace vnx::PDF
