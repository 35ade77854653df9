#include <thread>

#include "Common/ByteOrder.h"
#include "Filters/JPXEncode.h"
#include "PDF/Color/CMS/BuiltInProfiles.h"
#include "PDF/Color/ColorFormulas.h"
#include "PDF/Color/ColorManagement.h"
#include "PDF/Color/ICC.h"
#include "PDF/Image/Image.h"
#include "PDF/Shading/GouraudMesh.h"
#include "PDF/Shading/Shading.h"
#include "SDF/PDFA/PDFAComplianceImpl.h"
#include "SDF/StreamFilters.h"
#include "Support/Bytes.h"
#include "Support/Expect.h"
#include "Support/Resources.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using enum Color::DeviceModel;

class ColorManagement : public testing::Test {
protected:
    void SetUp() override { CMS::SetColorManagement(true); }
    void TearDown() override { CMS::SetColorManagement(false); }
};

std::string ProfileOf(Color::DeviceModel model) { return AsText(CMS::GetBuiltInProfile(model)->GetData()); }

/// sRGB with the red and blue primaries exchanged: a profile whose effect is plain to see.
std::string SwappedProfile() {
    std::string profile = ProfileOf(e_rgb);
    std::swap(profile[profile.find("rXYZ")], profile[profile.find("bXYZ")]);
    return profile;
}

std::vector<double> ToRGB(const ColorSpace& space, ColorPt color) {
    space.Convert2RGB(color, color);
    return {color.Get(0), color.Get(1), color.Get(2)};
}

TEST_F(ColorManagement, BuiltInCMYKLooksLikeTheFormula) {
    const ColorSpace cmyk = ColorSpace::CreateDeviceCMYK();
    EXPECT_TRUE(AreNear(ToRGB(cmyk, {0, 0, 0, 0}), {1, 1, 1}));
    for (const ColorPt& inks :
         {ColorPt(0, 0, 0, 1), ColorPt(0, 1, 1, 0), ColorPt(.3, .6, .1, .2), ColorPt(1, 1, 1, 1)}) {
        double expected[3];
        Color::CMYKToRGB(inks.Data(), expected);
        EXPECT_TRUE(AreNear(expected, ToRGB(cmyk, inks), 0.02));
    }
    for (const ColorPt& rgb : {ColorPt(1, 1, 1), ColorPt(.5, .5, .5), ColorPt(.7, .4, .3), ColorPt(0, 0, 0)}) {
        ColorPt inks;
        ColorSpace::CreateDeviceRGB().Convert2CMYK(rgb, inks);
        EXPECT_TRUE(AreNear(rgb.Values(), ToRGB(cmyk, inks), 0.05));
    }
}

TEST_F(ColorManagement, PaperGetsNoMoreInkThanItBears) {
    for (int i = 0; i < 1000; ++i) {  // in steps of 5 %, from black on
        const ColorPt rgb(i / 100 * .05, i / 10 % 10 * .05, i % 10 * .05);
        ColorPt inks;
        ColorSpace::CreateDeviceRGB().Convert2CMYK(rgb, inks);
        EXPECT_LE(inks.Get(0) + inks.Get(1) + inks.Get(2) + inks.Get(3), 3.0001) << i;
    }
}

TEST_F(ColorManagement, LabKeepsItsSaturationAndItsWhite) {
    const Resources resources{"[/Lab <</WhitePoint [.9642 1 .8249]>>]"};
    const ColorSpace lab(resources.First());
    EXPECT_TRUE(AreNear(ToRGB(lab, {50, 50, 0}), {192 / 255.0, 77 / 255.0, 121 / 255.0}, 0.01));
    EXPECT_TRUE(AreNear(ToRGB(lab, {100, 0, 0}), {1, 1, 1}));
}

TEST_F(ColorManagement, UsesAnEmbeddedProfileOnlyIfItFits) {
    const Resources resources{Stream("/N 3", SwappedProfile()), Stream("/N 3", ProfileOf(e_gray)),
                              Stream("/N 3", "no profile"), Stream("/N 3 /Filter /Unknown", "")};
    EXPECT_TRUE(AreNear(ToRGB(ColorSpace(resources[2]), {1.2, -1, NAN}), {0, 0, 1}, 0.01));
    for (const int number : {3, 4, 5}) {
        std::vector<uint8_t> row = {255, 0, 0, 1, 2, 3};
        ColorSpace(resources[number]).Impl().Convert2RGB(row.data(), 3, row.data());
        EXPECT_EQ(row, std::vector<uint8_t>({255, 0, 0, 1, 2, 3})) << number;
    }
}

TEST_F(ColorManagement, ReadsAPaletteAsItsProfileSaysWhateverTheAlternate) {
    const Resources resources{"[/Indexed [/ICCBased 3 0 R] 0 <800000>]",
                              Stream("/N 3 /Alternate [/Lab <</WhitePoint [1 1 1]>>]", SwappedProfile())};
    EXPECT_TRUE(AreNear(ToRGB(ColorSpace(resources.First()), {0}), {0, 0, 0.5}, 0.01));
}

TEST_F(ColorManagement, MakesProfilesOlderIfTheirColorsStay) {
    const std::string profile = ReadFile(DataPath("display_p3.icc"));
    const auto older = CMS::ConvertToVersion2(*CMS::ColorProfile::Open({profile.begin(), profile.end()}));
    ASSERT_TRUE(older);
    for (const char* newer : {"para", "mluc", "chad"})
        EXPECT_EQ(AsText(older->GetData()).find(newer), std::string::npos) << newer;
    const Resources resources{Stream("/N 3", profile), Stream("/N 3", std::string(AsText(older->GetData())))};
    for (const ColorPt& color : {ColorPt(.9, .5, .4), ColorPt(.1, .2, .15)})
        EXPECT_TRUE(AreNear(ToRGB(ColorSpace(resources[2]), color), ToRGB(ColorSpace(resources[3]), color), 0.002));

    EXPECT_FALSE(CMS::ConvertToVersion2(*CMS::GetBuiltInProfile(e_cmyk)));  // which has tables
}

TEST_F(ColorManagement, AJPEG2000ImageUsesItsProfileUnlessThePDFNamesAColourSpace) {
    const std::string red("\xFF\0\0", 3);
    const auto input = Input(red);
    Filters::FilterReader rows(*input);
    std::string file = AsText(Filters::JPX::EncodeImage(rows, 1, 1, 3, Filters::JPX::e_rgb, 3)->GetData());
    const std::string profile = SwappedProfile();
    const auto resize = [&](const char* type) {
        const size_t start = file.find(type) - 4;
        Common::StoreBigEndian(reinterpret_cast<uint8_t*>(&file[start]),
                               Common::ReadBigEndian(AsBytes(file), start, 4) + profile.size() - 4, 4);
    };
    resize("jp2h");
    resize("colr");
    const size_t colors = file.find("colr") + 4;
    file[colors] = 2;
    file.replace(colors + 3, 4, profile);

    SDF::SDFDoc doc;
    const Image image = Image::Create(doc, AsBytes(file), 1, 1, 8, ColorSpace::CreateDeviceRGB(), Image::e_jp2);
    EXPECT_EQ(ReadText(*image.GetImageData()), red);
    image.GetSDFObj()->Erase("ColorSpace");
    const std::string swapped = ReadText(*image.GetImageData());
    EXPECT_TRUE(uint8_t(swapped[0]) < 10 && uint8_t(swapped[2]) > 245) << swapped;
}

TEST_F(ColorManagement, ASpaceFirstUsedWithoutItStaysWithout) {
    const Resources resources{Stream("/N 3", SwappedProfile())};
    const ColorSpace space(resources.First());
    CMS::SetColorManagement(false);
    EXPECT_TRUE(AreNear(ToRGB(space, {1, 0, 0}), {1, 0, 0}));
    CMS::SetColorManagement(true);
    EXPECT_TRUE(AreNear(ToRGB(space, {1, 0, 0}), {1, 0, 0}));
}

TEST_F(ColorManagement, PalettesFollowTheDefaultProfile) {
    const Resources resources{"[/Indexed /DeviceCMYK 0 <00FFFF00>]"};
    const ColorSpace space(resources.First());
    const auto red_of_row = [&] {
        uint8_t index = 0, rgb[3];
        space.Impl().Convert2RGB(&index, 1, rgb);
        return rgb[0];
    };
    EXPECT_GT(red_of_row(), 200);
    CMS::SetDefaultProfile(e_rgb, AsBytes(SwappedProfile()));
    EXPECT_LT(red_of_row(), 50);
    CMS::SetColorManagement(true);
    EXPECT_GT(red_of_row(), 200);

    EXPECT_FAILS(CMS::SetDefaultProfile(e_rgb, AsBytes("no profile")), "Bad profile");
    EXPECT_FAILS(CMS::SetDefaultProfile(e_rgb, AsBytes(ProfileOf(e_cmyk))), "Bad profile");
}

TEST_F(ColorManagement, RecordsBadProfilesForPDFA) {
    const std::string file =
        MakeFile({"/Type /Catalog", Stream("/N 3", "no profile"), Stream("/N 3", ProfileOf(e_gray))});
    SDF::SDFDoc doc(AsBytes(file), false, SDF::PDFA::e_Level1B);
    const ColorSpace broken(doc.GetObj(2)), misfit(doc.GetObj(3));
    EXPECT_EQ(SDF::PDFA::GetErrors(&doc)->GetRefs(SDF::PDFA::e_PDFA2_3_2), std::set<uint64_t>{2});
    EXPECT_EQ(SDF::PDFA::GetErrors(&doc)->GetRefs(SDF::PDFA::e_PDFA2_3_3), std::set<uint64_t>{3});
}

TEST_F(ColorManagement, CanBeSwitchedWhileOthersConvert) {
    const Resources resources{
        "[/Indexed /DeviceCMYK 1 <00FFFF00 80000040>]", Stream("/N 3", SwappedProfile()),
        Stream("/ShadingType 6 /ColorSpace /DeviceCMYK /BitsPerCoordinate 8 /BitsPerComponent 8 /BitsPerFlag 8 "
               "/Decode [0 255 0 255 0 1 0 1 0 1 0 1]",
               Bytes({0, 0, 0, 0, 0, 0, 0, 0, 0, 20, 40, 40, 60, 90, 90, 90, 60, 90, 30, 90, 0, 60, 0, 30, 0}) +
                   "sixteen inks ...")};
    const auto convert = [&](double scale) {
        std::vector<uint8_t> in = {0, 1, 0}, out(12);
        ColorSpace(resources[2]).Impl().Convert2RGB(in.data(), 3, &out[0]);
        ColorSpace(resources[3]).Impl().Convert2RGB(in.data(), 3, &out[9]);
        const auto meshes = Shading(resources[4]).GetGouraudMeshes({scale, 0, 0, scale, 0, 0}, {0, 0, 99, 99}, 2, true);
        return std::pair(out, meshes.at(0)->triangles);
    };
    {
        std::vector<std::jthread> converters;
        for (const double scale : {0.5, 1.0})
            converters.emplace_back([&, scale](std::stop_token stop) {
                while (!stop.stop_requested())
                    convert(scale);
            });
        for (int i = 0; i < 4; ++i)
            CMS::SetColorManagement(i % 2);
    }
    const auto expected = convert(1);
    std::jthread([&] { EXPECT_EQ(convert(1), expected); }).join();
}

TEST(CreateICC, EmbedsTheProfileAsItIs) {
    const TempFolder folder;
    const std::string profile = ProfileOf(e_rgb);
    SDF::SDFDoc doc;
    const ColorSpace space = ColorSpace::CreateICC(doc, UString::FromUtf8(folder.Write("sRGB.icc", profile)));
    EXPECT_EQ(space.GetType(), ColorSpace::e_icc);
    EXPECT_EQ(space.GetComponentNum(), 3);
    EXPECT_EQ(AsText(SDF::ReadDecodedStream(*space.GetSDFObj()->GetAt(1))), profile);

    const auto size = doc.XRefSize();
    EXPECT_FAILS(ColorSpace::CreateICC(doc, AsBytes(profile).data(), 100), "Bad ICC profile");
    EXPECT_EQ(doc.XRefSize(), size);
}

}  // namespace
}  // namespace vnx::PDF
