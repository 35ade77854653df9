#include <gtest/gtest.h>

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

}  // namespace
}  // namespace vnx::pdf2xps
