#include <gtest/gtest.h>

#include <numbers>

#include "DLA/Output/CutoutDrawer.h"
#include "PDF/Image/Image.h"
#include "Platform/Bitmap.h"
#include "Support/TextDoc.h"

namespace vnx::DLA {
namespace {

TEST(CutoutDrawer, TurnsPiecesOfThePageUpright) {
    // A black square left of a white one, as text that runs up the page sees them.
    const auto doc = vnx::Test::MakeTextDoc({"10 10 5 5 re f"});
    PageStore page{.page = doc->GetPage(1), .rotation = std::numbers::pi / 2};
    page.cutouts = {
        {0, Region::e_text, CommonRect(0,  -9,  5,  -2) },
        {1, Region::e_text, CommonRect(10, -15, 20, -10)}
    };
    PDF::PDFDoc images;
    const PDF::Image image = PDF::Image::Create(images.GetSDFDoc(), CutoutDrawer(page, 1000).MakeFile(page.cutouts[1]));
    const auto pixels = image.GetBitmap();
    ASSERT_EQ(pixels->GetWidth(), 30);
    ASSERT_EQ(pixels->GetHeight(), 15);
    EXPECT_EQ(pixels->GetPixel(7, 7) & 0xFF, 0u);
    EXPECT_EQ(pixels->GetPixel(22, 7) & 0xFF, 255u);
}

}  // namespace
}  // namespace vnx::DLA
