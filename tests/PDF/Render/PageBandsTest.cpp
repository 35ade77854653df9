#include <gtest/gtest.h>

#include "Filters/WriteToMemory.h"
#include "PDF/PDFDraw.h"
#include "PDF/Render/PageBands.h"
#include "PDF/Render/PageExport.h"
#include "Support/MakeDoc.h"

namespace vnx::Test {
namespace {

TEST(PageBands, LeaveThePictureAsItIs) {
    const struct {
        const char *what, *content;
        bool can_be_drawn_in_bands;
    } cases[] = {
        {"text and boxes",           "0 0 1 rg 5 5 90 90 re f 1 g BT /F 2 Tf 10 66 Td (Many letters) Tj ET", true },
        {"a slanted line in a band", "10 97 m 90 99 l S",                                                    true },
        {"one across bands",         "10 10 m 90 90 l S",                                                    false},
        {"large letters",            "BT /F 60 Tf 10 30 Td (Oh) Tj ET",                                      false},
        {"turned boxes",             "1 0.1 -0.1 1 0 0 cm 20 20 60 60 re f",                                 false},
    };
    for (const auto& c : cases) {
        const auto doc =
            MakeDoc(OnePage(c.content, "/Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>>>>"));
        const PDF::Page page = doc->GetPage(1);
        const Common::Matrix2D to_pixels = Common::Matrix2D(25, 0, 0, 25, 0, 0) * page.GetDefaultMatrix(true);
        EXPECT_EQ(PDF::CanDrawInBands(page, nullptr, to_pixels, 838), c.can_be_drawn_in_bands) << c.what;

        PDF::PDFDraw draw(25 * 72);  // 2500 x 2500 pixels
        const auto at_once = Filters::WriteToMemory([&](Filters::FilterWriter& out) { draw.Export(page, out); });
        const auto in_bands = Filters::WriteToMemory(
            [&](Filters::FilterWriter& out) { PDF::PageExport(draw, "PNG", nullptr).WriteInBands(page, out); });
        EXPECT_TRUE(in_bands == at_once) << c.what;
    }
}

}  // namespace
}  // namespace vnx::Test
