#include "Filters/FilterReader.h"
#include "Filters/MemoryFilter.h"
#include "PDF/Image/Converters/ImageByteNormalizer.h"
#include "PDF/Image/Converters/PDFImageDecode.h"
#include "PDF/Image/SampleConverters.h"
#include "Support/Expect.h"
#include "Support/Resources.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using enum PixelLayout;
using Pixels = std::vector<uint8_t>;

std::string Layout(const std::string& space, int bits, int width, int height = 1) {
    return "/ColorSpace " + space + " /BitsPerComponent " + std::to_string(bits) + " /Width " + std::to_string(width) +
           " /Height " + std::to_string(height) + " ";
}

Pixels Convert(PixelLayout layout, const std::string& entries, const Pixels& data, bool clear_masked = true) {
    const Resources resources{Stream(entries, AsText(data))};
    SampleConverter converter(layout, ImageSamples::Of(Image(resources.First())), clear_masked);
    return Filters::ReadAll(converter);
}

const std::string palette = "[/Indexed /DeviceRGB 2 <010203 040506 070809>]";

TEST(SampleConverters, DeliverPixels) {
    // clang-format off
    const struct {
        const char* what;
        PixelLayout layout;
        std::string entries;
        Pixels data, expected;
    } cases[] = {
        {"rows lose their padding", e_gray, Layout("/G", 1, 3, 2), {0xBF, 0x40, 0xFF}, {255, 0, 255, 0, 255, 0}},
        {"inverted mask", e_rgb, "/ImageMask true /Width 2 /Height 1 /Decode [1 0]", {0x80}, {0, 0, 0, 255, 255, 255}},
        {"a half is cut", e_gray, Layout("/G", 8, 1) + "/Decode [0 .5]", {255}, {127}},
        {"too bright", e_gray, Layout("/G", 8, 1) + "/Decode [0 2]", {200}, {255}},
        {"high byte", e_rgb, Layout("/G", 16, 1), {0x12, 0x34}, {0x12, 0x12, 0x12}},
        {"reversed", e_bgr, Layout("/RGB", 4, 2), {0x01, 0x23, 0x4F}, {34, 17, 0, 255, 68, 51}},
        {"gray is red", e_gray, Layout("/RGB", 8, 2), {1, 2, 3, 4, 5, 6}, {1, 4}},
        {"inverted inks", e_rgb, Layout("/CMYK", 8, 1) + "/Decode [1 0 1 0 1 0 1 0]", {255, 255, 255, 0}, {35, 31, 32}},
        {"to inks", e_cmyk, Layout("/RGB", 8, 1), {255, 0, 0}, {0, 255, 255, 0}},
        {"neutral Lab", e_rgb, Layout("[/Lab <</WhitePoint [1 1 1]>>]", 8, 1) + "/Decode [0 100 -128 127 -128 127]",
         {128, 128, 128}, {109, 109, 109}},
        {"index above the palette", e_bgr, Layout(palette, 8, 2), {1, 200}, {6, 5, 4, 9, 8, 7}},
        {"indices decoded", e_gray, Layout(palette, 1, 2) + "/Decode [2 0]", {0x40}, {7, 1}},
        {"indices not stretched to 255", e_gray, Layout(palette, 2, 2) + "/Decode [0 255]", {0x10}, {1, 4}},
        {"a key names indices", e_rgba, Layout(palette, 8, 2) + "/Mask [2 3]", {1, 2}, {4, 5, 6, 255, 0, 0, 0, 0}},
        {"a key names raw samples", e_bgra, Layout("/RGB", 4, 2) + "/Mask [1 1 2 2 3 3]", {0x12, 0x31, 0x24},
         {0, 0, 0, 0, 68, 34, 17, 255}},
        {"a key of 16 bits", e_rgba, Layout("/G", 16, 2) + "/Mask [257 257]", {1, 1, 1, 2}, {0, 0, 0, 0, 1, 1, 1, 255}},
        {"a key that is too long", e_rgba, Layout("/G", 8, 1) + "/Mask [7 7 0 255]", {7}, {0, 0, 0, 0}},
        {"a key that is too short", e_rgba, Layout("/RGB", 8, 1) + "/Mask [0 9]", {1, 2, 3}, {1, 2, 3, 255}},
        {"hidden gray as inks", e_cmyka, Layout("/G", 8, 1) + "/Mask [7 7]", {7}, {255, 255, 255, 255, 0}},
        {"hidden inks", e_cmyka, Layout("/CMYK", 1, 1) + "/Mask [1 1 1 1 1 1 1 1]", {0xF0}, {0, 0, 0, 0, 0}},
        {"the base's components", e_device_n, Layout(palette, 4, 1), {0x10}, {4, 5, 6}},
        {"own components", e_device_n, Layout("/G", 4, 2) + "/Decode [1 0] /Mask [0 0]", {0x10}, {238, 255, 0, 0}},
        {"missing colours are 0", e_rgb, Layout("/RGB", 8, 1, 2), {1, 2}, {1, 2, 0, 0, 0, 0}},
        {"missing indices end it", e_rgb, Layout(palette, 8, 2, 2), {0}, {1, 2, 3}},
        {"an unknown depth", e_rgb, Layout("/G", 3, 2), {0xFF}, {}},
        {"a large image of no depth", e_rgb, Layout("/G", 0, 200, 200), {0xFF}, {}},
        {"no width", e_rgb, Layout("/RGB", 8, 0, 2147483647), {1}, {}},
    };
    // clang-format on
    for (const auto& c : cases)
        EXPECT_EQ(Convert(c.layout, c.entries, c.data), c.expected) << c.what;

    EXPECT_EQ(Convert(e_rgba, Layout("/RGB", 8, 1) + "/Mask [0 9 0 9 0 9]", {1, 2, 3}, false), Pixels({1, 2, 3, 0}));
}

TEST(SampleConverters, LargePackedImagesComeOutRight) {
    constexpr int e_width = 6001, e_height = 3;  // a row is longer than the filter's usual buffer, and ends in a byte
    for (const int bits : {1, 2, 4}) {
        const int row_bytes = (e_width * bits + 7) / 8, max_sample = (1 << bits) - 1;
        Pixels data(row_bytes * e_height), expected;
        std::ranges::generate(data, [byte = 0]() mutable { return byte += 37; });
        for (int y = 0; y < e_height; ++y)
            for (int bit = 0; bit < e_width * bits; bit += bits)
                expected.insert(
                    expected.end(), 3,
                    (data[y * row_bytes + bit / 8] >> (8 - bits - bit % 8) & max_sample) * 255 / max_sample);
        EXPECT_TRUE(Convert(e_rgb, Layout("/G", bits, e_width, e_height), data) == expected) << bits;
    }
}

TEST(SampleConverters, RefuseWhatIsBroken) {
    EXPECT_FAILS(Convert(e_rgb, Layout("/Pattern", 8, 1), {0}), "Bad cs");
    EXPECT_FAILS(Convert(e_rgb, Layout("[/DeviceN [] /G /Identity]", 8, 1), {0}), "Bad cs");
    EXPECT_FAILS(Convert(e_rgb, Layout(palette, 8, 1) + "/Decode [0 300]", {0}), "Invalid image decode array");
    EXPECT_FAILS(Convert(e_rgb, Layout("/RGB", 8, 2147483647, 2147483647), {0}), "Image is too large");
}

std::unique_ptr<Filters::Filter> Source(const Pixels& data) {
    return std::make_unique<Filters::ExtBufInputFilter>(data);
}

TEST(ImageByteNormalizer, GivesEachSampleAByte) {
    const auto normalize = [](const Pixels& data, int width, int bits, bool scale) {
        ImageByteNormalizer filter(Source(data), width, 1, bits, scale);
        return Filters::ReadAll(filter);
    };
    EXPECT_EQ(normalize({0xA0, 0x40}, 3, 1, false), Pixels({1, 0, 1, 0, 1, 0}));
    EXPECT_EQ(normalize({0x1B}, 4, 2, true), Pixels({0, 85, 170, 255}));
    EXPECT_EQ(normalize({0x12, 0x34, 0x56}, 2, 16, false), Pixels({0x12}));
    EXPECT_EQ(normalize({0x12}, 2, 3, false), Pixels());
}

TEST(PDFImageDecode, KeepsTheDepth) {
    const auto decode = [](const Pixels& data, int width, int components, int bits, const std::string& array) {
        PDFImageDecode filter(Source(data), width, components, bits, Resources{array}.First());
        return Filters::ReadAll(filter);
    };
    EXPECT_EQ(decode({200, 200}, 1, 2, 8, "[1 0 0 2]"), Pixels({55, 144}));
    EXPECT_EQ(decode({0xA0}, 3, 1, 1, "[1 0]"), Pixels({0x5F}));
    EXPECT_EQ(decode({0x1F, 0x2F}, 1, 1, 4, "[1 0]"), Pixels({0xE0, 0xD0}));
    EXPECT_EQ(decode({0x00, 0x01}, 2, 1, 16, "[1 0]"), Pixels({0xFF, 0xFE}));
}

}  // namespace
}  // namespace vnx::PDF
