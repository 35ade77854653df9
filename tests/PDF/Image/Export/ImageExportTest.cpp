#include "Filters/Base64Encode.h"
#include "PDF/Image/Export/ExportRaster.h"
#include "PDF/Image/Export/ImageExport.h"
#include "PDF/Image/Image.h"
#include "PDF/Image/PixelBuffers.h"
#include "Platform/FileSystem.h"
#include "Support/Bytes.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using Filters::FilterWriter;

/// An image of 2 x 1 pixels; `mask` is object 3.
struct Picture {
    Picture(const std::string& entries, std::string_view data, const std::string& mask = "")
        : doc(MakeSDFDoc({"", Stream("/Subtype /Image /Width 2 /Height 1 " + entries, data), mask})) {}

    std::unique_ptr<SDF::SDFDoc> doc;
    Image image{doc->GetObj(2)};
};

const std::string gray8 = "/ColorSpace /DeviceGray /BitsPerComponent 8 ";

TEST(ImageExport, ChoosesAFormatAndKeepsTheColours) {
    const std::string indexed = "/ColorSpace [/Indexed /DeviceRGB 1 (abcdef)] /BitsPerComponent ";
    const struct {
        const char* what;
        std::string entries, data;
        int format;
        std::string rgb;
    } cases[] = {
  // clang-format off
        {"stencil", "/ImageMask true /Decode [1 0]", "\x80", Image::e_export_tiff, Bytes({0, 0, 0, 255, 255, 255})},
        {"CMYK", "/ColorSpace /DeviceCMYK /BitsPerComponent 8", Bytes({255, 0, 0, 0, 0, 0, 0, 0}), Image::e_export_tiff,
         Bytes({0, 255, 255, 255, 255, 255})},
        {"CMYK of 4 bits", "/ColorSpace /DeviceCMYK /BitsPerComponent 4", Bytes({0xF0, 0, 0, 0}), Image::e_export_tiff,
         Bytes({0, 255, 255, 255, 255, 255})},
        {"gray of 2 bits, dimmed", "/ColorSpace /DeviceGray /BitsPerComponent 2 /Decode [0 0.2]", "\xC0",
         Image::e_export_png, Bytes({51, 51, 51, 0, 0, 0})},
        {"RGB of 4 bits", "/ColorSpace /DeviceRGB /BitsPerComponent 4", "\x12\x34\x56", Image::e_export_png,
         "\x11\x22\x33\x44\x55\x66"},
        {"RGB of 16 bits", "/ColorSpace /DeviceRGB /BitsPerComponent 16", "a-b-c-d-e-f-", Image::e_export_png,
         "abcdef"},
        {"palette, reversed", indexed + "1 /Decode [1 0]", "\x40", Image::e_export_png, "defabc"},
        {"gray as light as its numbers", "/ColorSpace [/CalGray << /WhitePoint [1 1 1] >>] /BitsPerComponent 8",
         "\x40\xFF", Image::e_export_png, "\x7F\x7F\x7F\xFF\xFF\xFF"},
        {"index beyond the palette", indexed + "4", "\x0F", Image::e_export_png, "abcdef"},
        {"palette of 2 bits", indexed + "2", "\x40", Image::e_export_png, "defabc"},
  // clang-format on
    };
    for (const auto& c : cases) {
        const Picture picture(c.entries, c.data);
        EXPECT_EQ(picture.image.Export(nullptr), c.format) << c.what;
        EXPECT_EQ(PixelsOf(Written([&](FilterWriter& writer) { picture.image.Export(&writer); }), "RGB"), c.rgb)
            << c.what;
    }
}

TEST(ImageExport, CopiesJPEGDataOnlyWhereItShowsTheImage) {
    const std::string file = Python("out(written(Image.new('L', (2, 1)), 'JPEG', quality=33))");
    const auto exported = [&](const std::string& entries, double dpi) {
        return Written([&](FilterWriter& writer) { Picture(gray8 + entries, file).image.Export(&writer, dpi); });
    };
    EXPECT_EQ(exported("/Filter /DCTDecode", -1), file);
    EXPECT_EQ(exported("/Filter /DCTDecode", 300).substr(13), Bytes({1, 1, 44, 1, 44}) + file.substr(18));
    EXPECT_NE(exported("/Filter [/DCTDecode]", -1), file);
    EXPECT_EQ(PixelsOf(exported("/Filter /DCTDecode /Decode [1 0]", -1), "L"), "\xFF\xFF");

    const std::string hex = Written([&](FilterWriter& writer) { writer.WriteHex(file.data(), file.size()); });
    const Picture wrapped(gray8 + "/Filter [/ASCIIHexDecode /DCTDecode]", hex);
    EXPECT_EQ(Written([&](FilterWriter& writer) { wrapped.image.ExportAsJpeg(writer, 99); }), file);

    const std::string rgb = Python("out(written(Image.new('RGB', (2, 1), (32, 32, 32)), 'JPEG', quality=99))");
    const Picture raw(
        "/ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode /DecodeParms <</ColorTransform 0>>", rgb);
    const std::string green = PixelsOf(Written([&](FilterWriter& writer) { raw.image.Export(&writer); }), "RGB");
    EXPECT_NEAR(static_cast<uint8_t>(green.at(0)), 32, 3) << "not what other programs make of the data";
    EXPECT_NEAR(static_cast<uint8_t>(green.at(1)), 128, 3);

    const Picture late(gray8 + "/Filter /DCTDecode", "\r\n" + file);
    EXPECT_EQ(Written([&](FilterWriter& writer) { late.image.ExportAsJpeg(writer); }), file);
}

TEST(ImageExport, TiffOf16BitsKeepsItsValuesAlsoWhereItCannotSeek) {
    const Picture picture("/ColorSpace /DeviceGray /BitsPerComponent 16", Bytes({3, 0xE8, 0, 1}));
    auto memory = std::make_unique<Filters::MemoryFilter>();
    const Filters::MemoryFilter& text = *memory;
    Filters::Base64Encode encoder(std::move(memory));
    FilterWriter writer(encoder);
    picture.image.ExportAsTiff(writer);
    EXPECT_EQ(Python("import base64; print(list(read(base64.b64decode(data)).getdata()))", AsText(text.GetData())),
              "[1000, 1]\n");
}

TEST(ImageExport, TouchesOnlyTheFileWithTheExtension) {
    const TempFolder folder;
    const std::string path = folder.Write("pic", "mine");
    folder.Write("pic.png", "old");
    EXPECT_ANY_THROW(Picture(gray8 + "/Filter /Unknown", "ab").image.Export(UString::FromUtf8(path)));
    EXPECT_EQ(ReadFile(path + ".png"), "old");
    EXPECT_EQ(Picture(gray8, "ab").image.Export(UString::FromUtf8(path)), Image::e_export_png);
    EXPECT_EQ(PixelsOf(ReadFile(path + ".png"), "L"), "ab");
    EXPECT_EQ(ReadFile(path), "mine");
    EXPECT_EQ(Platform::ListFolder(folder.GetPath()).size(), 2u);
}

TEST(ImageExport, ShowsMasksAsAlpha) {
    const uint8_t red[] = {255, 0, 0};
    const std::string larger_soft_mask = Stream("/Width 4 /Height 2 " + gray8, "----1122");
    const std::string letters = Stream("/Width 4 /Height 2 " + gray8, "12345678");
    const std::string smaller_stencil = Stream("/Width 1 /Height 1 /ImageMask true", "\x80");
    const struct {
        const char* what;
        std::string entries, data, mask;
        PngMaskOptions options;
        std::string rgba;
    } cases[] = {
  // clang-format off
        {"soft mask of another size", gray8 + "/SMask 3 0 R", "ab", larger_soft_mask, {}, "aaa1bbb2"},
        {"letters in a sharp soft mask", gray8 + "/SMask 3 0 R", "ab", letters, {.keeps_sharp_mask = true},
         "aaa1aaa2bbb3bbb4aaa5aaa6bbb7bbb8"},
        {"stencil of another size", gray8 + "/Mask 3 0 R", "ab", smaller_stencil, {},
         Bytes({97, 97, 97, 0, 98, 98, 98, 0})},
        {"colours blended beforehand", gray8 + "/SMask 3 0 R", "\x60\x60",
         Stream("/Width 2 /Height 1 /Matte [0.25] " + gray8, "\x80\xFF"), {},
         Bytes({128, 128, 128, 128, 96, 96, 96, 255})},
        {"colour key", gray8 + "/Mask [97 97]", "ab", "", {}, Bytes({97, 97, 97, 0, 98, 98, 98, 255})},
        {"a stencil itself", "/ImageMask true /Decode [1 0]", "\x80", "", {red},
         Bytes({255, 0, 0, 255, 255, 255, 255, 0})},
        {"a soft mask itself", gray8, "ab", "", {.alpha_only = true}, Bytes({0, 0, 0, 97, 0, 0, 0, 98})},
        {"luminance", "/ColorSpace /DeviceRGB /BitsPerComponent 8", Bytes({255, 0, 0, 0, 255, 0}), "",
         {.luminance_alpha = true}, Bytes({0, 0, 0, 77, 0, 0, 0, 149})},
  // clang-format on
    };
    for (const auto& c : cases) {
        const Picture picture(c.entries, c.data, c.mask);
        const std::string file =
            Written([&](FilterWriter& writer) { ExportImageAsPng(picture.image, writer, -1, c.options, true); });
        EXPECT_EQ(PixelsOf(file, "RGBA"), c.rgba) << c.what;
    }
}

TEST(ExportRaster, ReducesUpTo256Colours) {
    for (const auto& [colors, bits] : {
             std::pair(2, 1), {3,   4},
               {17,  8},
               {256, 8},
               {257, 0}
    }) {
        std::string rows;
        for (int i = 0; i < 8 * 100; ++i)
            rows += Bytes({i % colors, i % colors / 256, 7});
        ExportRaster raster{8, 3, 8, 100, Input(rows)};
        const Palette palette = ReduceToPalette(raster);
        EXPECT_EQ(palette.size(), bits ? 3u << bits : 0) << colors;
        EXPECT_TRUE(PixelsOf(Written([&](FilterWriter& writer) { EncodePng(raster, palette, writer, 0); }), "RGB") ==
                    rows)
            << colors;
    }
}

TEST(PixelBuffers, ConvertInPlace) {
    const std::vector<uint8_t> red_over_clear = {0, 0, 255, 255, 9, 9, 9, 0};
    std::vector<uint8_t> pixels = red_over_clear;
    BGRAToGray8(pixels, 1, 2, 4);
    EXPECT_EQ(std::tuple(pixels.size(), pixels[0], pixels[4]), std::tuple(8u, 77, 9));
    LuminosityToGrayAlpha(pixels = red_over_clear, 1, 2, 4, nullptr);
    EXPECT_EQ(AsText(pixels), Bytes({0, 76, 0, 0}));
    pixels = red_over_clear;
    ConvertBGRAToRGB(pixels.data(), 2, 1);
    EXPECT_EQ(AsText(pixels).substr(0, 6), Bytes({255, 0, 0, 9, 9, 9}));
    pixels = {50, 100, 150, 200, 10, 20, 30, 0};
    UnpremultiplyBGRA(pixels.data(), 2, 4);
    EXPECT_EQ(AsText(pixels), Bytes({191, 127, 63, 200, 0, 0, 0, 0}));
}

}  // namespace
}  // namespace vnx::PDF
