#include "PDF/Image/Image.h"
#include "Support/Expect.h"
#include "Support/Resources.h"

namespace vnx::PDF {
namespace {

using namespace Test;

Resources ImageWith(const std::string& entries) { return {Stream("/Subtype /Image " + entries, "not decodable")}; }

TEST(Image, DescribesItsSamples) {
    const std::string jpx = "/Filter /JPXDecode /BitsPerComponent 4 ";
    // clang-format off
    const struct {
        const char* what;
        std::string entries;
        ColorSpace::Type space;
        int bits, data_size;
        bool has_decode;
    } cases[] = {
        {"plain", "/ColorSpace /DeviceRGB /BitsPerComponent 8", ColorSpace::e_device_rgb, 8, 90, false},
        {"abbreviated", "/CS /RGB /BPC 4", ColorSpace::e_device_rgb, 4, 45, false},
        {"JPEG", "/Filter /DCTDecode /ColorSpace /G", ColorSpace::e_device_gray, 8, 30, false},
        {"nothing said", "", ColorSpace::e_device_gray, 1, 6, false},
        {"a mask", "/ImageMask true /BitsPerComponent 8 /ColorSpace /RGB", ColorSpace::e_device_gray, 1, 6, false},
        {"JPEG 2000 by itself", jpx + "/Decode [1 0]", ColorSpace::e_device_rgb, 8, 90, false},
        {"JPEG 2000 converted", jpx + "/ColorSpace /DeviceCMYK", ColorSpace::e_device_rgb, 8, 90, false},
        {"JPEG 2000 as stored", jpx + "/ColorSpace /DeviceCMYK /Decode []", ColorSpace::e_device_cmyk, 8, 120, true},
    };
    // clang-format on
    for (const auto& c : cases) {
        const Resources resources = ImageWith("/Width 10 /Height 3 " + c.entries);
        const Image image(resources.First());
        EXPECT_EQ(image.GetImageColorSpace().GetType(), c.space) << c.what;
        EXPECT_EQ(image.GetBitsPerComponent(), c.bits) << c.what;
        EXPECT_EQ(image.GetImageDataSize(), c.data_size) << c.what;
        EXPECT_EQ(image.GetDecodeArray() != nullptr, c.has_decode) << c.what;
    }
    EXPECT_FAILS(Image(ImageWith("/BitsPerComponent 8").First()).GetComponentNum(), "Bad cs");
    EXPECT_FAILS(Image(ImageWith("/Width -1 /Height 1").First()).GetImageDataSize(), "Bad image size");
    EXPECT_FAILS(Image(ImageWith("/Width 2147483647 /Height 2147483647").First()).GetImageDataSize(), "too large");
}

TEST(Image, NamesItsCompression) {
    const std::pair<std::string, ImageCompression> cases[] = {
        {"/RunLengthDecode",                         e_comp_run_length},
        {"[/FlateDecode /LZWDecode /ASCII85Decode]", e_comp_lzw       },
        {"[/FlateDecode 7 /DCTDecode /JBIG2Decode]", e_comp_dct       },
        {"[]",                                       e_comp_other     },
    };
    for (const auto& [filter, expected] : cases)
        EXPECT_EQ(Image(ImageWith("/Filter " + filter).First()).GetCompressionType(), expected) << filter;
}

TEST(Image, TakesOnlyMasksThatFit) {
    const Resources resources{Stream("/Subtype /Image", ""), Stream("/ImageMask true", ""), "[0 1]"};
    Image image(resources[2]), stencil(resources[3]);
    EXPECT_TRUE(image.IsValid());
    EXPECT_FALSE(stencil.IsValid());

    EXPECT_FAILS(image.SetMask(image), "Bad params");
    EXPECT_FAILS(stencil.SetMask(resources[4]), "Bad params");
    EXPECT_FAILS(stencil.SetSoftMask(image), "Bad params");
    image.SetMask(stencil);
    EXPECT_EQ(image.GetMask(), resources[3]);
}

}  // namespace
}  // namespace vnx::PDF
