#include "PDF/Image/BitmapConversion.h"
#include "SDF/Obj.h"
#include "Support/Bytes.h"
#include "Support/DocChecks.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

const std::string gray = "/BitsPerComponent 8 /ColorSpace /DeviceGray ", dct = "/Filter /DCTDecode ";

/// A picture of two pixels, of which the first is half see-through, once it has lost its soft mask.
struct Converted {
    Converted(const std::string& entries, std::string_view samples, const std::string& matte,
              const std::string& mask_size = "/Width 2 /Height 1 ")
        : doc(MakeSDFDoc({"",
                          Stream("/Type /XObject /Subtype /Image /Width 2 /Height 1 /SMask 3 0 R " + entries, samples),
                          Stream(mask_size + gray + "/Matte " + matte, Bytes({128, 255}))})),
          image(doc->GetObj(2)) {
        ConvertSoftMaskToMask(image, image.GetSoftMask());
        EXPECT_TRUE(image.GetMask() && !image.GetSoftMask());
    }

    std::unique_ptr<SDF::SDFDoc> doc;
    Image image;
};

/// Dark gray, two pixels wide.
std::string MakeJPEG(int height) {
    return Python("out(written(Image.new('RGB', (2, " + std::to_string(height) + "), (64, 64, 64)), 'JPEG'))");
}

TEST(Matte, IsTakenOutOfPicturesThatLoseTheirSoftMask) {
    const std::string jpeg = MakeJPEG(1), lighter_jpeg = Bytes({127, 127, 127, 64, 64, 64});
    const struct {
        const char* what;
        std::string entries, samples, matte;
        const char* space;
        std::string expected;
    } cases[] = {
  // clang-format off
        {"on black", gray, "\x40\x60", "[0]", "/DeviceGray", "\x7F\x60"},
        {"on white", gray, "\xC0\x60", "[1]", "/DeviceGray", "\x82\x60"},
        {"inverted", gray + "/Decode [1 0]", "\xBF\x9F", "[0]", "/DeviceGray", "\x7F\x60"},
        {"with a palette", "/BitsPerComponent 1 /ColorSpace [/Indexed /DeviceRGB 1 <400000 102030>]", "\x40", "[0 0 0]",
         "/DeviceRGB", Bytes({127, 0, 0, 16, 32, 48})},
        {"of inks", "/BitsPerComponent 8 /ColorSpace /DeviceCMYK", Bytes({0, 64, 0, 0, 1, 2, 3, 4}), "[0 0 0 0]",
         "/DeviceCMYK", Bytes({0, 127, 0, 0, 1, 2, 3, 4})},
        {"JPEG that names no colour space", dct, jpeg, "[0 0 0]", "/DeviceRGB", lighter_jpeg},
        {"JPEG that names a wrong one", dct + gray + "/Decode [1 0]", jpeg, "[0 0 0]", "/DeviceRGB", lighter_jpeg},
  // clang-format on
    };
    for (const auto& c : cases) {
        const Converted converted(c.entries, c.samples, c.matte);
        const Image& image = converted.image;
        EXPECT_EQ(ReadText(*image.GetImageData()), c.expected) << c.what;
        EXPECT_EQ(Syntax(image.GetSDFObj()->FindObj("ColorSpace")), c.space) << c.what;
        EXPECT_EQ(image.GetBitsPerComponent(), 8) << c.what;
        EXPECT_EQ(image.GetDecodeArray(), nullptr) << c.what;
    }
}

TEST(Matte, LeavesOtherPicturesAsTheyAre) {
    const auto cut = [](const std::string& jpeg) { return jpeg.substr(0, jpeg.size() - 4); };
    const struct {
        const char* what;
        std::string entries, samples, matte, mask_size = "/Width 2 /Height 1 ";
    } cases[] = {
  // clang-format off
        {"nowhere half see-through", gray, "ab", "[0]", "/Width 2 /Height 1 /Decode [1 1] "},
        {"a mask of another size", gray, "ab", "[0]", "/Width 1 /Height 2 "},
        {"a sample too few", gray, "a", "[0]"},
        {"Lab", "/BitsPerComponent 8 /ColorSpace [/Lab <</WhitePoint [1 1 1]>>]", "abcdef", "[0 0 0]"},
        {"JPEG that is cut short", dct, cut(MakeJPEG(1)), "[0 0 0]"},
        {"JPEG that is cut short, with rows that aren't shown", dct, cut(MakeJPEG(8)), "[0 0 0]"},
        {"an unknown filter", gray + "/Filter /Unknown", "ab", "[0]"},
  // clang-format on
    };
    for (const auto& c : cases) {
        const Converted converted(c.entries, c.samples, c.matte, c.mask_size);
        EXPECT_EQ(ReadText(*converted.image.GetSDFObj()->GetRawStream(true)), c.samples) << c.what;
    }
}

}  // namespace
}  // namespace vnx::PDF
