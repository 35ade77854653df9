#include "Filters/JPXEncode.h"
#include "Image/Image.h"
#include "PDF/Image/BitmapConversion.h"
#include "PDF/Image/Export/ImageExport.h"
#include "PDF/Image/Import/ImportedColorSpace.h"
#include "PDF/Page.h"
#include "Platform/Bitmap.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/Save/JBIG2Queue.h"
#include "Support/Bytes.h"
#include "Support/Expect.h"
#include "Support/MakeDoc.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

std::string WithMasks(const Image& image) {
    return PixelsOf(Written([&](auto& writer) { ExportImageAsPng(image, writer, -1, {}, true); }), "RGBA");
}

TEST(ImageCreation, HintsChooseTheCompression) {
    const struct {
        const char *hints, *color_space;
        int bpc;
        std::string_view filter;
    } cases[] = {
        {"null",                "/DeviceRGB",                   8,  "DCTDecode"  },
        {"null",                "/DeviceRGB",                   4,  "FlateDecode"},
        {"null",                "[/Indexed /DeviceGray 0 (a)]", 8,  "FlateDecode"},
        {"/Flate",              "/DeviceGray",                  8,  "DCTDecode"  },
        {"[/Flate /Level 0]",   "/DeviceCMYK",                  8,  "FlateDecode"},
        {"[/JPEG /Quality 40]", "/DeviceGray",                  1,  "FlateDecode"},
        {"[/JP2]",              "/DeviceRGB",                   8,  "JPXDecode"  },
        {"[/TMPPNG]",           "/DeviceRGB",                   8,  "PNGCompress"},
        {"[/TMPPNG]",           "/DeviceGray",                  8,  "FlateDecode"},
        {"/RAW",                "/DeviceRGB",                   16, ""           },
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.hints) + c.color_space);
        const auto other = MakeSDFDoc({"", std::string("[") + c.hints + " " + c.color_space + "]"});
        const ColorSpace color_space(other->GetObj(2)->GetAt(1));
        const std::string samples = Noise(8 * color_space.GetComponentNum() * c.bpc);
        SDF::SDFDoc doc;
        const Image image = Image::Create(doc, AsBytes(samples), 8, 8, c.bpc, color_space, other->GetObj(2)->GetAt(0));
        EXPECT_EQ(image.GetSDFObj()->FindName("Filter"), c.filter);
        EXPECT_EQ(image.GetImageColorSpace().GetType(), color_space.GetType());
        const std::string stored = ReadText(*image.GetImageData());
        EXPECT_TRUE(c.filter == "DCTDecode" ? stored.size() == samples.size() : stored == samples);
    }
}

TEST(ImageCreation, TakesRowsAsTheyLieAndSidesBeyondJPEG) {
    SDF::SDFDoc doc;
    const ColorSpace gray = ColorSpace::CreateDeviceGray();
    EXPECT_EQ(ReadText(*Image::Create(doc, AsBytes("ab--cd").data(), 1, 2, 4, 16, gray).GetImageData()), "abcd");
    EXPECT_EQ(Image::Create(doc, AsBytes(Noise(70'000)), 70'000, 1, 8, gray).GetCompressionType(), e_comp_flate);
    EXPECT_EQ(ReadText(*Image::Create(doc, AsBytes("\x36\xF0"), 8, 2, 1, gray, Image::e_g4).GetImageData()),
              "\xF0\xF0");
    EXPECT_FAILS(Image::Create(doc, AsBytes(""), 0, 1, 8, gray), "Invalid Arguments");
}

TEST(ImageCreation, RefusesSamplesThatMakeNoPicture) {
    SDF::SDFDoc doc;
    const ColorSpace rgb = ColorSpace::CreateDeviceRGB();
    const std::string pixels(4 * 3 * 3, 'a');
    EXPECT_FAILS(Image::Create(doc, AsBytes(pixels), 4, 3, 24, rgb), "has 8, not 24");
    EXPECT_FAILS(Image::Create(doc, AsBytes(pixels), 4, 3, 24, rgb, Image::e_none), "has 8, not 24");
    EXPECT_FAILS(Image::Create(doc, AsBytes(pixels), 4, 4, 8, rgb), "needs 48 bytes of samples, and got 36");
    EXPECT_FAILS(Image::CreateImageMask(doc, AsBytes(pixels), 9, 19), "needs 38 bytes");
    EXPECT_EQ(Image::Create(doc, AsBytes(pixels), 4, 3, 8, rgb).GetImageHeight(), 3);

    const auto cut = Input(pixels);
    Filters::FilterReader reader(*cut);
    EXPECT_EQ(Image::Create(doc, reader, 4, 4, 8, rgb).GetImageHeight(), 4) << "as that of a damaged file may be";
}

TEST(ImageCreation, EncodesLargeImagesAsTheyAreRead) {
    SDF::SDFDoc doc;
    const std::string pixels = std::string(69'999'999, 'a') + 'b';
    for (const int width : {70'000, 7'000}) {
        const auto input = Input(pixels);
        Filters::FilterReader reader(*input);
        const Image image = Image::Create(doc, reader, width, 70'000'000 / width, 8, ColorSpace::CreateDeviceGray());
        const bool fits_jpeg = width < 65'000;
        EXPECT_EQ(image.GetCompressionType(), fits_jpeg ? e_comp_dct : e_comp_flate);
        const std::string stored = ReadText(*image.GetImageData());
        EXPECT_TRUE(fits_jpeg ? stored.size() == pixels.size() : stored == pixels) << width;
    }
}

TEST(ImageCreation, QueuesBilevelImagesForJBIG2) {
    const auto doc = MakeSDFDoc({"", "[/JBIG2 /Threshold 0.7 /SharePages 5 /Threshold]"});
    const Image mask = Image::CreateImageMask(*doc, AsBytes("a"), 8, 1, doc->GetObj(2));
    EXPECT_TRUE(mask.IsImageMask() && !mask.GetSDFObj()->FindObj("ColorSpace"));
    const SDF::JBIG2Queue& queue = SDF::JBIG2Queue::Of(doc->GetImpl());
    EXPECT_EQ(std::tuple(queue.images, queue.batch_size, queue.threshold),
              std::tuple(std::vector{mask.GetSDFObj()}, 5, 0.7));
}

TEST(ImageCreation, ShowsUnnamedColorantsAsRGBOrCMYK) {
    struct Channels : Img::Image {
        explicit Channels(uint16_t count) : Image(Img::e_hdphoto) {
            m_comps = count;
            m_color = Img::e_devicen;
        }
    };
    SDF::SDFDoc doc;
    ColorPt rgb;
    CreateColorSpaceForImage(doc, Channels(3)).Convert2RGB(ColorPt(1, 0, 1), rgb);
    EXPECT_EQ(rgb, ColorPt(1, 0, 1));
    for (const uint16_t count : {4, 6}) {
        ColorPt cmyk(0, 0, 0, 0);
        CreateColorSpaceForImage(doc, Channels(count)).Convert2RGB(cmyk, rgb);
        EXPECT_EQ(rgb, ColorPt(1, 1, 1)) << count;
    }
}

class ImageImport : public testing::TestWithParam<const char*> {};

TEST_P(ImageImport, ShowsWhatTheFileShows) {
    const std::string file =
        Python(std::string("rgba = Image.frombytes('RGBA', (13, 5), data)\nrgb = rgba.convert('RGB')\n"
                           "def paletted(image, colors): image.putpalette(colors); return image\n"
                           "out(written(") +
                   GetParam() + "))",
               Noise(13 * 5 * 4));
    const auto doc = MakeSDFDoc({"", "[/Flate]"});
    EXPECT_EQ(WithMasks(Image::Create(*doc, AsBytes(file), doc->GetObj(2))), PixelsOf(file, "RGBA"));
}

TEST(ImageImport, TakesTheRowsOfPNGFilesAsTheyAre) {
    for (const std::string mode : {"1", "P", "L", "RGB"}) {
        const std::string file =
            Python("out(written(Image.frombytes('RGB', (130, 50), data).convert('" + mode + "'), 'PNG'))",
                   Noise(130 * 50 * 3));
        SDF::SDFDoc doc;
        const Image image = Image::Create(doc, AsBytes(file));
        EXPECT_NE(file.find(ReadText(*image.GetSDFObj()->GetRawStream(false))), std::string::npos) << mode;
        EXPECT_EQ(WithMasks(image), PixelsOf(file, "RGBA")) << mode;
    }
}

INSTANTIATE_TEST_SUITE_P(
    Formats, ImageImport,
    testing::Values("rgba, 'PNG'", "rgba.convert('LA'), 'PNG'", "rgb.quantize(12), 'PNG', transparency=bytes([0, 90])",
                    "rgb, 'PNG', transparency=rgb.getpixel((2, 2))", "rgba, 'TIFF', compression='tiff_lzw'",
                    "rgb.quantize(), 'TIFF'", "rgb.convert('1'), 'TIFF', compression='group4'", "rgb, 'JPEG'",
                    "rgb, 'JPEG2000'", "rgb, 'JPEG2000', no_jp2=True", "rgba, 'JPEG2000'",
                    "rgba.convert('LA'), 'JPEG2000'", "rgb, 'BMP'", "rgb.convert('1'), 'BMP'", "rgb.quantize(4), 'GIF'",
                    "rgb.quantize(2), 'GIF', transparency=1", "rgb.quantize(4), 'GIF', transparency=2",
                    "rgb.quantize(9), 'GIF', transparency=7", "rgb.quantize(200), 'GIF', transparency=0",
                    "rgb.convert('1'), 'PPM'", "rgba, 'WEBP', lossless=True, exact=True"));

TEST(ImageImport, StaysDarkAtTheEdgesWhenColoursAndOpacitiesShrinkApart) {
    const std::string file = Python(
        "image = Image.frombytes('P', (2, 1), bytes([0, 1]))\n"
        "image.putpalette([255, 255, 255, 10, 20, 30])\n"
        "out(written(image, 'PNG', transparency=0))");
    SDF::SDFDoc doc;
    EXPECT_EQ(WithMasks(Image::Create(doc, AsBytes(file))), Bytes({10, 20, 30, 0, 10, 20, 30, 255}));
}

TEST(ImageImport, EmbedsJPEGAsItIsAndInvertsOnlyAdobeCMYK) {
    std::string file = Python("out(written(Image.new('CMYK', (2, 2)), 'JPEG', dpi=(300, 150)))");
    SDF::SDFDoc doc;
    const Image image = Image::Create(doc, AsBytes(file));
    EXPECT_EQ(ReadText(*image.GetSDFObj()->GetRawStream(true)), file);
    EXPECT_EQ(image.GetVRes(), 150);
    EXPECT_EQ(image.GetDecodeArray()->GetAt(6)->GetNumber(), 1);

    file[file.find("Adobe")] = 'X';
    EXPECT_EQ(Image::Create(doc, AsBytes(file)).GetDecodeArray(), nullptr);
}

TEST(ImageImport, MarksJPEGThatOnlyTheNamesOfItsComponentsTellToBeRGB) {
    std::string file = Python("out(written(Image.new('RGB', (2, 2)), 'JPEG'))");
    const size_t frame = file.find("\xFF\xC0"), scan = file.find("\xFF\xDA");
    for (size_t i = 0; i < 3; ++i)
        file[frame + 10 + 3 * i] = file[scan + 5 + 2 * i] = "RGB"[i];
    const auto store = [](const std::string& jpeg) {
        SDF::SDFDoc doc;
        return ReadText(*Image::Create(doc, AsBytes(jpeg)).GetSDFObj()->GetRawStream(true));
    };
    EXPECT_EQ(store(file), file) << "the JFIF marker says YCbCr";

    file.erase(2, file.find("\xFF\xDB") - 2);
    const std::string marked = store(file);
    EXPECT_EQ(marked, "\xFF\xD8\xFF\xEE" + Bytes({0, 14}) + "Adobe" + Bytes({0, 100, 0, 0, 0, 0, 0}) + file.substr(2));
    EXPECT_EQ(store(marked), marked);
}

TEST(ImageImport, TellsOfJPEGFilesThatAreCutShort) {
    const std::string file = Python("out(written(Image.effect_noise((64, 64), 90), 'JPEG'))");
    const auto count_notes = [](const std::string& jpeg) {
        SDF::SDFDoc doc;
        Image::Create(doc, AsBytes(jpeg));
        return SDF::GetDamageNotes(doc).size();
    };
    const std::string thumbnail("\xFF\xE1\0\6\xFF\xD9zz", 8);
    EXPECT_EQ(count_notes(file), 0u);
    EXPECT_EQ(count_notes(file + "trailer"), 0u);
    EXPECT_EQ(count_notes("\xFF\xD8" + thumbnail + file.substr(2, file.size() / 2)), 1u);

    const std::string jpeg2000 = Python("out(written(Image.effect_noise((64, 64), 90), 'JPEG2000'))");
    EXPECT_EQ(count_notes(jpeg2000), 0u);
    EXPECT_EQ(count_notes(jpeg2000.substr(0, jpeg2000.size() / 2)), 1u);
}

TEST(ImageImport, JPEG2000WithAlphaKeepsItsColoursAndOpacity) {
    using namespace Filters::JPX;
    const std::tuple<ColorModel, std::string, std::string> cases[] = {
        {e_gray_alpha, "g-",   "ggg-"},
        {e_rgb_alpha,  "rgb-", "rgb-"}
    };
    for (const auto& [model, pixel, expected] : cases) {
        const auto input = Input(pixel);
        Filters::FilterReader rows(*input);
        SDF::SDFDoc doc;
        const Image image = Image::Create(doc, EncodeImage(rows, 1, 1, pixel.size(), model, pixel.size())->GetData());
        EXPECT_EQ(WithMasks(image), expected);
        EXPECT_EQ(image.GetHRes(), 96);
        EXPECT_EQ(image.GetSDFObj()->FindName("Filter"), "FlateDecode") << "others take the opacity for a colour";
        EXPECT_EQ(ReadText(*image.GetImageData()).size(), pixel.size() - 1);
    }
}

TEST(ImageImport, JPEG2000NeedsNoColourSpace) {
    const std::string file = Python("out(written(Image.frombytes('L', (2, 1), data), 'JPEG2000'))", "ab");
    SDF::SDFDoc doc;
    EXPECT_EQ(ReadText(*Image::Create(doc, AsBytes(file), 2, 1, 8, {}, Image::e_jp2).GetImageData()), "ab");
}

TEST(ImageImport, KnowsTheResolutionOfEveryFormat) {
    for (const auto& [format, expected] : {std::pair("BMP", 300), std::pair("GIF", 96)}) {
        SDF::SDFDoc doc;
        const std::string file =
            Python(std::string("out(written(Image.new('L', (2, 2)), '") + format + "', dpi=(300, 300)))");
        EXPECT_EQ(Image::Create(doc, AsBytes(file)).GetHRes(), expected) << format;
    }
}

TEST(ImageImport, LosesNothingOfFilesThatAreExact) {
    for (const std::string format :
         {"rgb, 'BMP'", "rgb.quantize(9), 'GIF', transparency=7", "rgb, 'WEBP', lossless=True"}) {
        const std::string file =
            Python("rgb = Image.frombytes('RGB', (40, 30), data)\nout(written(" + format + "))", Noise(40 * 30 * 3));
        SDF::SDFDoc doc;
        EXPECT_EQ(WithMasks(Image::Create(doc, AsBytes(file))), PixelsOf(file, "RGBA")) << format;
    }
}

TEST(ImageImport, MakesAnImageOfEachTIFFPage) {
    const TempFolder folder;
    const std::string file = Python(
        "out(written(Image.new('1', (9, 2)), 'TIFF', save_all=True, "
        "append_images=[Image.new('CMYK', (3, 1)), Image.new('RGBA', (4, 4))]))");
    SDF::SDFDoc doc;
    const std::vector<Image> pages =
        Image::CreateImagesFromMultipageTIFF(doc, UString::FromUtf8(folder.Write("a", file)));
    ASSERT_EQ(pages.size(), 3u);
    EXPECT_EQ(pages[1].GetComponentNum(), 4);
    EXPECT_TRUE(pages[2].GetSoftMask() && pages[2].GetCompressionType() == e_comp_flate);
    EXPECT_TRUE(
        Image::CreateImagesFromMultipageTIFF(doc, UString::FromUtf8(folder.Write("b", "not a TIFF file"))).empty());
}

TEST(ImageImport, TellsOfTIFFPagesThatAreDamaged) {
    for (const std::string compression : {"group4", "tiff_adobe_deflate"}) {
        std::string file = Python("out(written(Image.effect_noise((99, 99), 90).convert('1'), 'TIFF', compression='" +
                                  compression + "'))");
        SDF::SDFDoc doc;
        Image::Create(doc, AsBytes(file));
        EXPECT_TRUE(SDF::GetDamageNotes(doc).empty()) << compression;
        file.replace(file.size() / 2, 60, 60, 'U');
        Image::Create(doc, AsBytes(file));
        EXPECT_EQ(SDF::GetDamageNotes(doc).size(), 1u) << compression;
    }
}

TEST(ImageImport, OtherProgramsDrawTheSavedImageOnWhite) {
    const auto png = [](int bits, int color_type, const std::string& row) {
        return Python(
            "import struct, zlib\n"
            "chunk = lambda body: struct.pack('>I', len(body) - 4) + body + struct.pack('>I', zlib.crc32(body))\n"
            "out(b'\\x89PNG\\r\\n\\x1a\\n' + chunk(b'IHDR' + struct.pack('>II', 2, 1) + data[:2] + bytes(3)) +\n"
            "    chunk(b'PLTE---rgb') + chunk(b'tRNS\\0') + chunk(b'IDAT' + zlib.compress(data[2:])))",
            Bytes({bits, color_type, 0}) + row);
    };
    for (const std::string& file :
         {png(16, 6, std::string(8, 0) + "rrggbb\xFF\xFF"), png(8, 3, Bytes({0, 1})), png(2, 3, "\x10")}) {
        const auto doc = MakeDoc(OnePage("100 0 0 100 0 0 cm /I Do", "/XObject << >>"));
        const Image image = Image::Create(doc->GetSDFDoc(), AsBytes(file));
        doc->GetPage(1).GetResourceDict()->FindObj("XObject")->Put("I", image.GetSDFObj());
        const TempFolder folder;
        const std::string path = SaveIn(folder, *doc);
        EXPECT_EQ(RunProgram({"qpdf", "--check", path}).status, 0);
        const std::string page = RunProgram({"pdftoppm", "-r", "72", path}).output;
        const std::string row = page.substr(page.size() - 300 * 50, 300);
        EXPECT_EQ(row.substr(30, 3) + row.substr(270, 3), "\xFF\xFF\xFFrgb");
    }
}

TEST(ImageImport, SaysWhyAFileIsNoImage) {
    SDF::SDFDoc doc;
    EXPECT_FAILS(Image::Create(doc, AsBytes("")), "Corrupt Image: Input file is 0 bytes.");
    for (const char* file : {"this is no image", "P5 2000000000 2000000000 255 x"})
        EXPECT_FAILS(Image::Create(doc, AsBytes(file)),
                     "Detailed error:\n\tFailed to create bitmap object from stream");
}

TEST(BitmapConversion, HonoursThePaletteOfOneBit) {
    using Platform::Bitmap;
    for (const std::vector<uint32_t>& palette : {
             std::vector{0xFFFFFFFF, 0xFF000000},
             {0xFF112233, 0xFF445566}
    }) {
        Bitmap bitmap(2, 1, Bitmap::e_1bpp_indexed);
        bitmap.GetRow(0)[0] = 0x40;
        bitmap.SetPalette(palette);
        SDF::SDFDoc doc;
        const auto back = Image::Create(doc, bitmap).GetBitmap();
        EXPECT_EQ((std::vector{back->GetPixel(0, 0), back->GetPixel(1, 0)}), palette);
    }
}

TEST(BitmapConversion, AlphaWithoutTranslucencyBecomesAStencil) {
    uint8_t pixels[] = {0, 0, 0, 128, 0, 0, 0, 129};
    SDF::SDFDoc doc;
    const Image image = Image::Create(doc, Platform::Bitmap(2, 1, Platform::Bitmap::e_32bpp_argb, 8, pixels));
    EXPECT_EQ(ReadText(*Image(image.GetMask()).GetImageData()), "\x80");
}

TEST(BitmapConversion, SoftMaskBecomesAStencil) {
    for (const auto& [decode, hidden] : {
             std::pair("", 0b01000), {"/Decode [1 0]", 0b10111}
    }) {
        const auto doc = MakeSDFDoc(
            {"", Stream("/SMask 3 0 R", ""),
             Stream(std::string("/Width 5 /Height 1 /BitsPerComponent 8 ") + decode, Bytes({255, 0, 255, 255, 255}))});
        const Image image(doc->GetObj(2));
        ConvertSoftMaskToMask(image, image.GetSoftMask());
        EXPECT_EQ(image.GetSoftMask(), nullptr);
        EXPECT_EQ(Filters::ReadAll(*Image(image.GetMask()).GetImageData()).at(0) >> 3, hidden);
    }
}

}  // namespace
}  // namespace vnx::PDF
