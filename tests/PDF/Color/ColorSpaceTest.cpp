#include <random>

#include "PDF/Color/ColorSpace.h"
#include "PDF/Color/DeviceN.h"
#include "Support/Expect.h"
#include "Support/Repeated.h"
#include "Support/Resources.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using enum Color::DeviceModel;

const std::string d65 = "/WhitePoint [.9505 1 1.089]";
const std::string to_red = "<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [1 1 1] /C1 [1 0 0] >>";
const std::string lab_profile = std::string(16, '-') + "Lab ";
const std::string palette = "[/Indexed /DeviceRGB 1.9 <FF0000 0000FF FFFFFF>]";

std::string Calculator(const std::string& domain, const std::string& program) {
    return Stream("/FunctionType 4 /Range [0 1 0 1 0 1] /Domain [" + domain + "]", program);
}

TEST(ColorSpace, ConvertsColors) {
    // clang-format off
    const struct {
        const char* what;
        std::string space, helper;
        Color::DeviceModel target;
        std::vector<double> in, expected;
    } cases[] = {
        {"gray is black ink", "/G", "", e_cmyk, {0.25}, {0, 0, 0, 0.75}},
        {"luminance", "[/DeviceRGB]", "", e_gray, {0, 1, 0}, {0.587}},
        {"undercolour is removed", "/RGB", "", e_cmyk, {0.2, 0.2, 0.1}, {0, 0, 0.1, 0.8}},
        {"printed black", "/CMYK", "", e_rgb, {0, 0, 0, 1}, {0.1373, 0.1216, 0.1255}},
        {"half cyan", "/DeviceCMYK", "", e_rgb, {0.5, 0, 0, 0}, {0.5, 0.8392, 0.96865}},
        {"too much black", "/DeviceCMYK", "", e_gray, {0, 0, 0, 1.5}, {0}},
        {"calibrated gray", "[/CalGray <<" + d65 + " /Gamma 2>>]", "", e_rgb, {0.5}, {0.5, 0.5, 0.5}},
        {"calibrated white", "[/CalRGB <</WhitePoint [1 1 1]>>]", "", e_rgb, {2, 1, 1}, {1, 1, 1}},
        {"Lab white", "[/Lab <<" + d65 + ">>]", "", e_rgb, {120, 0, 0}, {1, 1, 1}},
        {"Lab pink", "[/Lab <<" + d65 + ">>]", "", e_rgb, {50, 50, 0}, {0.734, 0.279, 0.436}},
        {"no white point", "[/Lab <<>>]", "", e_rgb, {50, 50, 0}, {0.734, 0.279, 0.436}},
        {"a black white point", "[/CalGray <</WhitePoint [0 0 0]>>]", "", e_rgb, {1}, {1, 1, 1}},
        {"a garbled range", "[/ICCBased 3 0 R]", Stream("/N 1 /Range [null]", ""), e_gray, {0.5}, {0.5}},
        {"profile not used", "[/ICCBased 3 0 R]", Stream("/N 4", ""), e_gray, {0, 0, 0, 0.25}, {0.75}},
        {"Lab profile not used", "[/ICCBased 3 0 R]", Stream("/N 3", lab_profile), e_rgb, {50, 0, 0}, {0.429, 0.429, 0.429}},
        {"alternate that doesn't fit",
         "[/ICCBased 3 0 R]",
         Stream("/N 3 /Alternate /G", ""),
         e_rgb,
         {1, 0, 1},
         {1, 0, 1}},
        {"two components", "[/ICCBased 3 0 R]", Stream("/N 2 /Alternate /RGB", ""), e_rgb, {1, 1}, {1, 1, 0}},
        {"index is rounded", palette, "", e_rgb, {0.6}, {0, 0, 1}},
        {"index too high", palette, "", e_rgb, {256}, {0, 0, 1}},
        {"index too low", palette, "", e_rgb, {-1}, {1, 0, 0}},
        {"one entry too many", "[/I /G 256 3 0 R]", Stream("", std::string(256, '\xFF')), e_gray, {256}, {1}},
        {"its own alternate", "[/ICCBased 3 0 R]", Stream("/N 1 /Alternate 2 0 R", ""), e_gray, {0.5}, {0.5}},
        {"short palette stream", "[/I /RGB 1 3 0 R]", Stream("", "\xFF\xFF\xFF\xFF"), e_rgb, {1}, {1, 0, 0}},
        {"tint", "[/Separation /Spot /RGB " + to_red + "]", "", e_rgb, {0.25}, {1, 0.75, 0.75}},
        {"all inks", "[/Separation /All /RGB " + to_red + "]", "", e_cmyk, {0.25}, {0.25, 0.25, 0.25, 0.25}},
        {"too few outputs", "[/Separation /Spot /CMYK " + to_red + "]", "", e_cmyk, {1}, {1, 0, 0, 0}},
        {"too many inputs", "[/Separation /Spot /RGB 3 0 R]", Calculator("0 1 0 1 0 1", "{}"), e_rgb, {1}, {1, 0, 0}},
        {"five inks",
         "[/DeviceN [/A /B /C /D /E] /RGB 3 0 R]",
         Calculator("0 1 0 1 0 1 0 1 0 1", "{}"),
         e_rgb,
         {0, 0, 0.1, 0.2, 0.3},
         {0.1, 0.2, 0.3}},
    };
    // clang-format on
    for (const auto& c : cases) {
        const Resources resources{c.space, c.helper.empty() ? "null" : c.helper};
        const ColorSpace space(resources.First());
        ColorPt color;
        space.InitColor(color);
        std::ranges::copy(c.in, color.Data());
        c.target == e_gray  ? space.Convert2Gray(color, color)
        : c.target == e_rgb ? space.Convert2RGB(color, color)
                            : space.Convert2CMYK(color, color);
        EXPECT_TRUE(AreNear(color.Values(), c.expected, 0.001)) << c.what;
    }
}

TEST(ColorSpace, WhiteStaysWhiteUnderAMatrixWithRoundedNumbers) {
    const Resources resources{"[/Indexed [/CalRGB <<" + d65 +
                              " /Matrix [.9505 .00002 0 -.00002 1 0 0 .00002 1.08899]>>] 0 <FFFFFF>]"};
    uint8_t pixel[3] = {};
    ColorSpace(resources.First()).Impl().Convert2RGB(pixel, 1, pixel);
    EXPECT_EQ(std::ranges::min(pixel), 255);
}

TEST(ColorSpace, RowsAgreeWithSingleColorsAlsoInPlace) {
    const Resources resources{"/G",
                              "/RGB",
                              "/CMYK",
                              "[/CalGray <<" + d65 + ">>]",
                              "[/Lab <<" + d65 + " /Range [-50 80 -128 127]>>]",
                              "[/Separation /Spot /RGB " + to_red + "]",
                              "[/DeviceN [/A /B /C /D] /RGB 11 0 R]",
                              "[/ICCBased 12 0 R]",
                              "[/ICCBased 13 0 R]",
                              Calculator("0 1 0 1 0 1 0 1", "{ mul }"),
                              Stream("/N 2 /Alternate /G", ""),
                              Stream("/N 3", lab_profile)};
    constexpr size_t e_pixels = 2000;
    std::mt19937 random;
    for (int number = 2; number < 11; ++number) {
        const Color::ColorSpaceImpl& space = ColorSpace(resources[number]).Impl();
        const size_t count = space.GetComponentNum();
        std::vector<double> low, range;
        space.InitComponentRanges(low, range);
        std::vector<uint8_t> in(e_pixels * count);
        std::ranges::generate(in, [&] { return random() % 6 * 51; });

        for (const auto target : {e_gray, e_rgb, e_cmyk}) {
            const size_t channels = Channels(target);
            std::vector<uint8_t> out = count >= channels ? in : std::vector<uint8_t>(e_pixels * channels);
            space.ConvertRow(target, count >= channels ? out.data() : in.data(), e_pixels, out.data());
            for (size_t x = 0; x < e_pixels; ++x) {
                double color[4];
                for (size_t i = 0; i < count; ++i)
                    color[i] = low[i] + in[x * count + i] / 255.0 * range[i];
                space.Convert(target, color, color);
                for (size_t i = 0; i < channels; ++i)
                    ASSERT_NEAR(out[x * channels + i], color[i] * 255, 1.001) << "object " << number;
            }
        }
    }
}

TEST(ColorSpace, RefusesWhatIsBroken) {
    const std::string many_names = Repeated("/Ink", 33);
    // clang-format off
    const struct {
        std::string space;
        const char* message;
    } cases[] = {
        {"/devicergb", "Unknown color space."},
        {Stream("/N 2", ""), "N in ICC must be 1, 3, or 4"},
        {Stream("/N -1 /Alternate /G", ""), "N in ICC must be 1, 3, or 4"},
        {"[/Indexed /G -5 (a)]", "Indexed hival can be no less than 0"},
        {"[/Indexed /RGB 0 (ab)]", "Lookup table string too short"},
        {"[/Indexed /Pattern 0 (a)]", "Bad cs"},
        {"[/Indexed 2 0 R 0 (a)]", "Exceeds maximum nesting level"},
        {"[/Pattern 2 0 R]", "Exceeds maximum nesting level"},
        {"[/DeviceN [" + many_names + "] /RGB " + to_red + "]", "too many channels"},
    };
    // clang-format on
    for (const auto& c : cases)
        EXPECT_FAILS(ColorSpace(Resources{c.space}.First()), c.message) << c.space;

    EXPECT_FAILS(ColorSpace().GetComponentNum(), "Bad cs");
    EXPECT_FAILS(ColorSpace::CreateDeviceRGB().GetHighVal(),
                 "GetHighVal() can't be applied to this type of color space.");
}

TEST(ColorSpace, CountsComponentsWithoutBuilding) {
    const Resources resources{"[/Pattern /DeviceRGB]", "[/Pattern]", "[/DeviceN [/A /B]]", "[/Pattern /Pattern]"};
    const auto count = [&](int n) {
        return ColorSpace::GetComponentNum(ColorSpace::GetType(resources[n]), resources[n]);
    };
    EXPECT_EQ(count(2), 3);
    EXPECT_EQ(count(3), 0);
    EXPECT_EQ(count(4), 2);
    EXPECT_FAILS(count(5), "Invalid base color space for the Pattern.");
    EXPECT_FAILS(ColorSpace::GetComponentNum(ColorSpace::e_icc, nullptr), "Bad cs");
}

TEST(ColorSpace, StartsWithBlackOrFullTints) {
    const Resources resources{"[/DeviceN [/A /B /C /D /E] /RGB " + to_red + "]", Stream("/N 4", "")};
    ColorPt color(9, 9, 9, 9);
    ColorSpace::CreateDeviceCMYK().InitColor(color);
    EXPECT_TRUE(AreNear(color.Values(), {0, 0, 0, 1}));
    ColorSpace(resources[3]).InitColor(color);
    EXPECT_TRUE(AreNear(color.Values(), {0, 0, 0, 0}));
    ColorSpace(resources[2]).InitColor(color);
    EXPECT_TRUE(AreNear(color.Values(), {1, 1, 1, 1, 1}));
}

TEST(ColorSpace, PageDefaultLeavesTheSharedSpaceAlone) {
    const Resources resources{palette, "[/CalRGB <<" + d65 + ">>]",
                              "[/Indexed [/Separation /Red /DeviceRGB " + to_red + "] 1 <00FF>]"};
    const ColorSpace shared(resources[2]), calibrated(resources[3]), tints(resources[4]);

    const ColorSpace on_page = shared.WithDefault(calibrated, ColorSpace::e_device_rgb);
    EXPECT_EQ(on_page.GetBaseColorSpace(), calibrated);
    EXPECT_EQ(on_page.GetLookupTable()[5], 255);
    EXPECT_EQ(ColorSpace(resources[2]), shared);
    EXPECT_EQ(shared.GetBaseColorSpace().GetType(), ColorSpace::e_device_rgb);

    EXPECT_EQ(tints.WithDefault(calibrated, ColorSpace::e_device_rgb).GetBaseColorSpace().GetAlternateColorSpace(),
              calibrated);
    EXPECT_EQ(ColorSpace::CreateDeviceRGB().WithDefault(calibrated, ColorSpace::e_device_rgb), calibrated);
    EXPECT_EQ(shared.WithDefault(ColorSpace::CreateDeviceGray(), ColorSpace::e_device_rgb), shared);
}

TEST(ColorSpace, KnowsProcessColorants) {
    const Resources resources{
        "[/DeviceN [/Cyan /Orange /Black] /RGB " + to_red + " <</Process <</ColorSpace /G /Components [/Orange]>> >>]",
        "[/DeviceN [/None /None] /RGB " + to_red + "]"};
    const ColorSpace inks(resources[2]), none(resources[3]);
    const auto& impl = dynamic_cast<const Color::DeviceN&>(inks.Impl());

    EXPECT_EQ(std::vector(impl.GetProcessColorants(), impl.GetProcessColorants() + 4), std::vector({1, 0, 0, 3}));
    EXPECT_EQ(std::vector(impl.GetProcessColorantIndices(), impl.GetProcessColorantIndices() + 3),
              std::vector({0, -1, 3}));
    EXPECT_TRUE(impl.IsProcessColorant("Orange"));
    EXPECT_FALSE(impl.IsProcessColorant("Green"));
    EXPECT_FALSE(inks.IsNone());
    EXPECT_TRUE(none.IsNone());
    EXPECT_EQ(none.Impl().GetProcessColorants(), nullptr);
}

}  // namespace
}  // namespace vnx::PDF
