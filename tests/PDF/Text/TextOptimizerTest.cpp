#include <gtest/gtest.h>

#include "PDF/Content/Describe.h"
#include "PDF/Text/TextOptimizingReader.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(TextOptimizer, MergesTheRunsOfALine) {
    // clang-format off
    const struct {
        const char *what, *content, *expected;
    } cases[] = {
        {"single glyphs", "BT [(a) -100 (b) -100 (c)] TJ ET q 0 0 1 1 re f Q", "BT abc@0,0 ET r(0 0 1 1)f"},
        {"a matrix for each", "1 0 0 1 20 5 Tm (a) Tj 1 0 0 1 26 5 Tm (b) Tj 1 0 0 1 32 5 Tm (c) Tj", "BT abc@0,0 ET"},
        {"a wider gap", "[(ab) -500 (cd)] TJ", "BT ab@0,0 cd@17,0 ET"},
        {"scaled and raised", "50 Tz 3 Ts 2 Tc [(ab) -500 (cd)] TJ", "BT ab@0,3 cd@10.5,3 ET"},
        {"another colour", "(a) Tj 0.5 g (b) Tj", "BT a@0,0 ET BT b@0,0 ET"},
        {"another line", "(a) Tj 9 -12 Td (b) Tj", "BT a@0,0 ET BT b@0,0 ET"},
        {"nothing to see", "() Tj 0 Tz (a) Tj", ""},
        {"vertical", "/V 10 Tf (aa) Tj (bb) Tj", "BT aa@-5,-8.8 ET BT bb@-5,-8.8 ET"},
    };
    // clang-format on
    const std::string fonts = courier.substr(0, courier.size() - 3) + "/V 5 0 R >>";
    for (const auto& c : cases) {
        const auto doc = MakeDoc(OnePage(std::string("/F 10 Tf ") + c.content, fonts,
                                         {"/Subtype /Type0 /Encoding /Identity-V /DescendantFonts [6 0 R]",
                                          "/Subtype /CIDFontType2 /BaseFont /Any /FontDescriptor << /Flags 4 >>"}));
        TextOptimizingReader reader;
        reader.Begin(doc->GetPage(1));
        EXPECT_EQ(DescribeLevel(reader), c.expected) << c.what;
    }
}

TEST(TextOptimizer, LeadsToThePageThroughTheTextMatrix) {
    const auto doc = MakeDoc(OnePage("2 0 0 2 0 0 cm /F 10 Tf 5 7 Td (a) Tj", courier));
    TextOptimizingReader reader;
    reader.Begin(doc->GetPage(1));
    const Element* begin = reader.Next();
    EXPECT_EQ(begin->GetCTM() * begin->GetTextMatrix(), Common::Matrix2D(2, 0, 0, 2, 10, 14));
    EXPECT_EQ(reader.Current(), begin);
}

}  // namespace
}  // namespace vnx::PDF
