#include <gmock/gmock.h>

#include "PDF/OCG/Context.h"
#include "PDF/PDFRasterizer.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

constexpr uint32_t e_white = 0xFFFFFFFF, e_red = 0xFFFF0000, e_black = 0xFF000000;

/// A page of 100 by 100 points, one pixel for each.
struct Drawing {
    Drawing() {
        rasterizer.SetErrorReportProc([](const char* text, void* data) { *static_cast<std::string*>(data) += text; },
                                      &errors);
    }

    void Draw(PDFDoc& doc, int stride = 400, const double* strips = nullptr) {
        const Page page = doc.GetPage(1);
        rasterizer.Rasterize(page, reinterpret_cast<uint8_t*>(pixels.data()), 100, 100, stride, 4, false,
                             page.GetDefaultMatrix(true), nullptr, strips);
    }
    uint32_t At(int x, int row) const { return pixels[row * 100 + x]; }

    PDFRasterizer rasterizer;
    std::vector<uint32_t> pixels = std::vector<uint32_t>(100 * 100, e_white);
    std::string errors;
};

/// Object 5 is a red appearance, 6 a layer, 7 an appearance that can't be read.
std::unique_ptr<PDFDoc> MakeAnnotated(const std::string& annots, const std::string& page_entries = "") {
    std::vector<std::string> objects =
        OnePage("", "",
                {Stream("/BBox [5 5 7 6] /Matrix [0 1 -1 0 0 0]", "1 0 0 rg 0 0 9 9 re f"), "/Type /OCG /Name (L)",
                 Stream("/BBox [0 0 1 1] /Filter /Nonsense", "x")},
                "/Annots [" + annots + "]" + page_entries);
    objects[0] += "/OCProperties <</OCGs [6 0 R] /D <</OFF [6 0 R]>> >>";
    return MakeDoc(objects);
}

TEST(PDFRasterizer, ReportsWrongArgumentsAndDrawsNothing) {
    const struct {
        int width, stride, num_comps;
        const char* message;
    } cases[] = {
        {100, 400, 3, "The rasterizer supports only BGRA and CMYKA format."},
        {0,   400, 4, "have to be greater than zero."                      },
        {100, 399, 4, "Bad image dimensions"                               },
    };
    const auto doc = MakeDoc(OnePage("0 0 100 100 re f"));
    for (const auto& c : cases) {
        Drawing drawing;
        drawing.rasterizer.Rasterize(doc->GetPage(1), reinterpret_cast<uint8_t*>(drawing.pixels.data()), c.width, 100,
                                     c.stride, c.num_comps, false, {});
        EXPECT_THAT(drawing.errors, testing::HasSubstr(c.message));
        EXPECT_EQ(drawing.At(0, 0), e_white);
    }
}

TEST(PDFRasterizer, ANegativeStrideReversesTheRows) {
    const auto doc = MakeDoc(OnePage("10 20 30 10 re f", "", {}, "/MediaBox [-5 7 95 107] /Rotate 90"));
    Drawing upright, reversed;
    upright.Draw(*doc);
    reversed.Draw(*doc, -400);
    EXPECT_EQ(std::ranges::count(upright.pixels, e_black), 300);
    for (int i = 0; i < 100 * 100; ++i)
        ASSERT_EQ(upright.pixels[i], reversed.At(i % 100, 99 - i / 100)) << i;
}

TEST(PDFRasterizer, InvertsOnlyWhatItDraws) {
    Drawing drawing;
    drawing.rasterizer.SetColorPostProcessMode(PDFRasterizer::e_postprocess_invert);
    const double strips[] = {10, 5, 0, 0};
    drawing.Draw(*MakeDoc(OnePage("")), 400, strips);
    EXPECT_EQ(std::ranges::count(drawing.pixels, e_black), 10 * 100 + 5 * 90);
    EXPECT_EQ(drawing.At(10, 5), e_white);
}

TEST(PDFRasterizer, DrawsTheAnnotationsThatShouldShow) {
    const struct {
        const char* entries;
        bool on_screen, on_paper;
    } cases[] = {
        {"",                                        true,  false},
        {"/F 4",                                    true,  true },
        {"/F 6",                                    false, false},
        {"/F 36",                                   false, true },
        {"/F 4 /removed true",                      false, false},
        {"/F 4 /OC 6 0 R",                          false, false},
        {"/F 4 /AP <</N <</On 5 0 R>> >> /AS /Off", false, false},
    };
    for (const auto& c : cases) {
        const auto doc = MakeAnnotated(
            "7 null <</Rect [0 0 9 9] /AP <</N 7 0 R>> >>"
            "<</Subtype /Stamp /Rect [60 90 20 70] /AP <</N 5 0 R>> " +
            std::string(c.entries) + ">>");
        for (const bool is_printing : {false, true}) {
            Drawing drawing;
            OCG::Context layers(doc->GetOCGConfig());
            drawing.rasterizer.SetOCGContext(&layers);
            drawing.rasterizer.SetPrintMode(is_printing);
            drawing.Draw(*doc);
            const bool shows = is_printing ? c.on_paper : c.on_screen;
            EXPECT_EQ(drawing.At(21, 11), shows ? e_red : e_white) << c.entries;
            EXPECT_NEAR(std::ranges::count(drawing.pixels, e_red), shows ? 40 * 20 : 0, 130) << c.entries;
        }
    }
}

TEST(PDFRasterizer, AnnotationsBorrowWhatTheyNameFromTheirPage) {
    const auto doc = MakeDoc(OnePage("", "/ColorSpace <</C [/Indexed /DeviceRGB 0 <FF0000>]>>",
                                     {Stream("/Subtype /Form /BBox [0 0 40 20]", "/C cs 0 sc 0 0 40 20 re f")},
                                     "/Annots [<</Subtype /Stamp /Rect [20 70 60 90] /AP <</N 5 0 R>>>>]"));
    Drawing drawing;
    drawing.Draw(*doc);
    EXPECT_EQ(drawing.At(40, 20), e_red);
}

TEST(PDFRasterizer, KeepsAnAnnotationUprightThatAsksForIt) {
    Drawing drawing;
    drawing.Draw(*MakeAnnotated("<</F 16 /Rect [20 40 60 50] /AP <</N 5 0 R>> >>", "/Rotate 90"));
    EXPECT_EQ(drawing.At(52, 22), e_red);
    EXPECT_EQ(drawing.At(88, 28), e_red);
    EXPECT_EQ(drawing.At(45, 50), e_white);
}

TEST(PDFRasterizer, MarksLinksAndFieldsWithoutAnAppearance) {
    Drawing drawing;
    drawing.rasterizer.SetHighlightFields(true);
    const auto doc = MakeAnnotated(
        "<</Subtype /Link /Rect [10 10 40 40] /C [1 0 0] /Border [0 0 2]>>"
        "<</Subtype /Widget /Rect [60 60 90 90]>>");
    drawing.Draw(*doc);
    EXPECT_EQ(drawing.At(12, 75), e_red);
    EXPECT_EQ(drawing.At(25, 75), e_white);
    EXPECT_EQ(drawing.At(75, 25), 0xFFDEE4FF);

    const double left_strip[] = {10, 0, 0, 0};
    drawing.Draw(*doc, 400, left_strip);
    EXPECT_EQ(drawing.At(75, 25), 0xFFDEE4FF) << "no darker after a scroll";
}

TEST(PDFRasterizer, MarksAPageWithoutReadableContentInTheFormatOfItsOwnBuffer) {
    const auto doc = MakeAnnotated("<</Subtype /Link /Rect [10 10 40 40] /C [1 0 0] /Border [0 0 2]>>");
    Drawing drawing;
    std::vector<uint8_t> inks(100 * 100 * 5);
    drawing.rasterizer.Rasterize(doc->GetPage(1), inks.data(), 100, 100, 0, 5, false, {});

    doc->GetPage(1).GetSDFObj()->Put("Contents", doc->GetSDFDoc().GetObj(7));
    drawing.Draw(*doc, 0);
    EXPECT_EQ(drawing.At(12, 75), e_red);
}

}  // namespace
}  // namespace vnx::PDF
