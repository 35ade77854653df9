#include <gtest/gtest.h>

#include "Filters/FilterReader.h"
#include "Filters/WriteToMemory.h"
#include "PDF/Image/Image.h"
#include "PDF/PDFDoc.h"
#include "PDF2XPS/Paint/PagePicture.h"
#include "Support/MakeDoc.h"

namespace vnx::pdf2xps {
namespace {

using namespace Test;

TEST(PagePicture, CoversWhatChanges) {
    const struct {
        const char *what, *content;
        PagePicture::Extent asked, found;
        CommonRect area;
    } cases[] = {
        {"a blended corner",
         "0 1 1 rg 10 10 40 40 re f /M gs 1 1 0 rg 30 20 40 10 re f", PagePicture::e_changes,
         PagePicture::e_changes,
         {28, 18, 52, 32}},
        {"nothing to see",
         "/M gs 1 1 0 rg 30 30 40 40 re f",                           PagePicture::e_changes,
         PagePicture::e_nothing,
         {0, 0, 100, 100}},
        {"nearly all",
         "0 1 1 rg 0 0 99 99 re f /M gs 1 1 0 rg 0 0 99 99 re f",     PagePicture::e_changes,
         PagePicture::e_whole_page,
         {0, 0, 100, 100}},
        {"asked for all of it",
         "1 1 0 rg 30 30 40 40 re f",                                 PagePicture::e_whole_page,
         PagePicture::e_whole_page,
         {0, 0, 100, 100}},
    };
    for (const auto& c : cases) {
        const auto doc = MakeDoc(OnePage(c.content, "/ExtGState <</M <</BM /Multiply>> >>"));
        const PagePicture picture(doc->GetPage(1), c.asked, {.dpi = 72}, false, nullptr);
        EXPECT_EQ(picture.GetExtent(), c.found) << c.what;
        EXPECT_TRUE(picture.GetArea().ApproxEqual(c.area)) << c.what << ' ' << picture.GetArea().x1;
    }
}

TEST(PagePicture, HasNoDarkPixelsBesideWhatItShows) {
    const std::string squares = "10 10 10 10 re 70 70 10 10 re f ";  // cyan, and green where yellow covers it
    const auto doc =
        MakeDoc(OnePage("0 1 1 rg " + squares + "/M gs 1 1 0 rg " + squares, "/ExtGState <</M <</BM /Multiply>> >>"));
    const PagePicture picture(doc->GetPage(1), PagePicture::e_changes, {.dpi = 72}, false, nullptr);
    const auto file = Filters::WriteToMemory([&](Filters::FilterWriter& out) { picture.Write(out); });
    const PDF::Image image = PDF::Image::Create(doc->GetSDFDoc(), file);
    EXPECT_NE(image.GetSoftMask(), nullptr);
    const std::vector<uint8_t> colors = Filters::ReadAll(*image.GetImageData());
    for (size_t green = 1; green < colors.size(); green += 3)
        ASSERT_EQ(colors[green], 255) << green / 3;
}

}  // namespace
}  // namespace vnx::pdf2xps
