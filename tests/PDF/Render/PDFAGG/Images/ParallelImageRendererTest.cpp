#include <random>

#include "PDF/Render/PDFAGG/Compositor/PixelBuffer.h"
#include "PDF/Render/PDFAGG/Drawing.h"

namespace vnx::Test {
namespace {

const Shade gray{128, 128, 128};
const std::string resources =
    "/XObject <</I 5 0 R /F 7 0 R>> /Pattern <</P 6 0 R>> /ExtGState <</Half <</ca 0.5>> "
    "/Masked <</SMask <</S /Luminosity /G 7 0 R>>>>>>";
const std::string whole_page = "100 0 0 100 0 0 cm /I Do";

std::string ImageOf(int width, int height, const std::string& entries, const std::string& data) {
    return Stream(
        "/Subtype /Image /Width " + std::to_string(width) + " /Height " + std::to_string(height) + ' ' + entries, data);
}

std::string HexImage(int width, int height, const std::string& entries, const std::string& hex) {
    return ImageOf(width, height, "/Filter /ASCIIHexDecode " + entries, hex + '>');
}

const std::string rgb = "/ColorSpace /DeviceRGB /BitsPerComponent 8 ",
                  gray8 = "/ColorSpace /DeviceGray /BitsPerComponent 8 ";
/// Red and green above blue and black.
const std::string quarters = "FF0000 00FF00 0000FF 000000";
const std::string left_stencil = HexImage(2, 1, "/ImageMask true", "40");
const std::string upper_half = Form("/Group <</S /Transparency /CS /DeviceGray>>", "1 g 0 50 100 50 re f");

// clang-format off

TEST(ParallelImageRenderer, PutsAnImageWhereItsMatrixSays) {
    const std::vector<std::string> image = {HexImage(2, 2, rgb, quarters)};
    ExpectDrawings(
        resources,
        {
            {"upright",
             whole_page,
             {{0, 99, red}, {49, 50, red}, {50, 50, green}, {0, 49, blue}, {99, 0, black}},
             image},
            {"mirrored", "-100 0 0 100 100 0 cm /I Do", {{25, 75, green}, {75, 25, blue}}, image},
            {"upside down", "100 0 0 -100 0 100 cm /I Do", {{25, 75, blue}, {75, 25, green}}, image},
            {"on its side",
             "0.000001 100 -100 0 100 0 cm /I Do",
             {{25, 25, red}, {25, 75, green}, {75, 25, blue}},
             image},
            {"slanted",
             "50 50 -50 50 50 0 cm /I Do",
             {{25, 50, red}, {50, 75, green}, {50, 25, blue}, {5, 5, white}},
             image},
            {"clipped", "0 0 m 100 100 l 0 100 l W n " + whole_page, {{25, 75, red}, {75, 25, white}}, image},
            {"thinner than a pixel", "100 0 0 0.01 0 50.3 cm /I Do", {{75, 49, white}, {75, 51, white}}, image},
            {"flat", "100 100 100 100 0 0 cm /I Do", {{50, 50, white}}, image},
            {"without pixels", whole_page, {{50, 50, white}}, {HexImage(0, 2, rgb, "")}},
            {"inline", "100 0 0 100 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /RGB /F /AHx ID 00FF00> EI", {{50, 50, green}}},
        });
}

TEST(ParallelImageRenderer, DrawsWhatThereIsOfAnImage) {
    const Drawing drawing(whole_page, resources, {HexImage(2, 2, rgb, "FF0000")});
    drawing.Expect({{25, 75, red}, {75, 75, white}, {25, 25, white}});
    EXPECT_THAT(drawing.errors, testing::ElementsAre("The image's data ends early"));
}

TEST(ParallelImageRenderer, TakesTheMatteOutOfTheColors) {
    const std::string half_red = HexImage(1, 1, rgb + "/SMask 6 0 R", "80007F");
    Drawing(whole_page, resources,
            {
                half_red, HexImage(1, 1, gray8 + "/Matte [0 0 1]", "80")
    })
        .Expect({{50, 50, {255, 127, 127}}}, "red, blended with blue");
}

TEST(ParallelImageRenderer, ReadsEveryKindOfSample) {
    const auto row = [](const char* what, const std::string& entries, const char* hex, Shade left, Shade right) {
        return DrawingCase{what, whole_page, {{25, 50, left}, {75, 50, right}}, {HexImage(2, 1, entries, hex)}};
    };
    const std::string palette = "/ColorSpace [/Indexed /DeviceRGB 1 <FF0000 0000FF>] ";
    ExpectDrawings(resources,
                   {
                       row("gray", gray8, "0080", black, gray),
                       row("decoded backwards", gray8 + "/Decode [1 0]", "FF7F", black, gray),
                       row("one bit", "/ColorSpace /DeviceGray /BitsPerComponent 1", "40", black, white),
                       row("one bit of a palette", palette + "/BitsPerComponent 1", "40", red, blue),
                       row("four bits of a palette", palette + "/BitsPerComponent 4", "10", blue, red),
                       row("16 bits", "/ColorSpace /DeviceGray /BitsPerComponent 16", "0000 8000", black, gray),
                       row("a colour key", rgb + "/Mask [255 255 0 0 0 0]", "FF0000 0000FF", white, blue),
                       row("a long colour key", rgb + "/Mask [255 255 0 0 0 0 7]", "FF0000 0000FF", white, blue),
                       row("a keyed bit", palette + "/BitsPerComponent 1 /Mask [1 1]", "40", red, white),
                       row("no ink at all",
                           "/BitsPerComponent 8 /ColorSpace [/Separation /None /DeviceGray "
                           "<</FunctionType 2 /Domain [0 1] /N 1>>]",
                           "0000", white, white),
                   });
}

TEST(ParallelImageRenderer, PaintsThroughMasks) {
    const std::string blue_cell =
        Stream("/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 9 9] /XStep 9 /YStep 9", "0 0 1 rg 0 0 9 9 re f");
    const std::string masked = "/Masked gs ", with_pattern = "/Pattern cs /P scn ";
    const std::vector<Probe> upper_left = {
        {25, 75, blue },
        {75, 75, white},
        {25, 25, white}
    };
    ExpectDrawings(
        resources,
        {
            {"a stencil", "1 0 0 rg " + whole_page, {{25, 50, red}, {75, 50, white}}, {left_stencil}},
            {"a translucent stencil", "/Half gs " + whole_page, {{25, 50, gray}}, {left_stencil}},
            {"a translucent image", "/Half gs " + whole_page, {{25, 50, gray}}, {HexImage(1, 1, gray8, "00")}},
            {"a soft mask of another size",
             whole_page,
             {{25, 50, gray}, {75, 50, black}},
             {HexImage(1, 1, gray8 + "/SMask 6 0 R", "00"), HexImage(2, 1, gray8, "80FF")}},
            {"a pattern under the state's mask",
             masked + with_pattern + whole_page,
             upper_left,
             {left_stencil, blue_cell, upper_half}},
            {"a stencil mask under the state's",
             masked + whole_page,
             upper_left,
             {HexImage(1, 1, rgb + "/Mask 6 0 R", "0000FF"), left_stencil, upper_half}},
            {"a soft mask in place of the state's",
             masked + whole_page,
             {{25, 25, blue}},
             {HexImage(1, 1, rgb + "/SMask 6 0 R", "0000FF"), HexImage(1, 1, gray8, "FF"), upper_half}},
        });
}

TEST(ParallelImageRenderer, AveragesWhatItReduces) {
    std::string stripes;  // one black row in four, which any single sample gets wrong
    for (int y = 0; y < 1200; ++y)
        stripes += std::string(150, y % 4 ? '\xFF' : '\0');
    const std::vector<Probe> light_gray = {
        {50, 50, {191, 191, 191}},
        {40, 47, {191, 191, 191}}
    };
    const std::string one_bit = ImageOf(1197, 1200, "/ColorSpace /DeviceGray /BitsPerComponent 1", stripes);
    ExpectDrawings(
        resources,
        {
            {"one bit", whole_page, light_gray, {one_bit}},
            {"one bit, slanted", "50 50 -50 50 50 0 cm /I Do", light_gray, {one_bit}},
            {"a stencil", whole_page, light_gray, {ImageOf(1197, 1200, "/ImageMask true", stripes)}},
            {"reduced in one direction only", whole_page, light_gray, {ImageOf(50, 1200, rgb, stripes)}},
            {"likewise, slanted", "50 50 -50 50 50 0 cm /I Do", light_gray, {ImageOf(50, 1200, rgb, stripes)}},
            {"mostly out of sight", "100 0 0 300 0 -100 cm /I Do", light_gray, {one_bit}},
        });
}

TEST(ParallelImageRenderer, WritesInks) {
    const struct {
        const char* what;
        std::string image;
        Shade inks;
    } cases[] = {
        {"CMYK", HexImage(1, 1, "/ColorSpace /DeviceCMYK /BitsPerComponent 8", "10203040"), {16, 32, 48, 64}},
        {"gray", HexImage(1, 1, gray8, "C0"), {0, 0, 0, 63}},
        {"keyed out", HexImage(1, 1, gray8 + "/Mask [0 0]", "00"), {0, 0, 0, 0}},
    };
    for (const auto& c : cases) {
        Drawing drawing(5);
        drawing.Draw(whole_page, resources, {c.image});
        drawing.Expect({{50, 50, c.inks}}, c.what);
    }
}

TEST(ParallelImageRenderer, OverprintsWithTheImagesOwnColorants) {
    const std::string tints = "/BitsPerComponent 8 /ColorSpace [/DeviceN [/Spot /Cyan] /DeviceCMYK 6 0 R]";
    const std::string spot_is_yellow =
        Stream("/FunctionType 4 /Domain [0 1 0 1] /Range [0 1 0 1 0 1 0 1]", "{exch 0 exch 0}");
    Drawing drawing(5);
    drawing.engine.GetOptions().overprint_simulation = true;
    drawing.job.mode = PDF::RenderJob::e_own_buffer;
    drawing.Draw("0 1 0 0 k 0 0 100 100 re f /Over gs " + whole_page,
                 "/XObject <</I 5 0 R>> /ExtGState <</Over <</op true>>>>",
                 {HexImage(2, 1, tints, "FF00 00FF"), spot_is_yellow});
    drawing.Expect({
        {25, 50, {0, 255, 255, 0}},
        {75, 50, {255, 255, 0, 0}}
    });
}

TEST(ParallelImageRenderer, ReportsABadImageAndGoesOn) {
    const Drawing drawing("q " + whole_page + " Q 0 0 9 9 re f", resources,
                          {HexImage(1, 1, "/ColorSpace /DeviceGray /BitsPerComponent 3", "00")});
    EXPECT_THAT(drawing.errors, testing::ElementsAre(testing::HasSubstr("Disallowed bit depth")));
    drawing.Expect({
        {5,  5,  black},
        {50, 50, white}
    });
}

TEST(ParallelImageRenderer, DrawsBlackBoxesOnRequest) {
    Drawing drawing;
    drawing.engine.SetOption("black images", 1);
    drawing.Draw(whole_page, resources, {HexImage(2, 2, rgb, quarters)});
    drawing.Expect({{25, 75, black}});
}

std::string Noise(size_t size) {
    std::string noise(size, 0);
    std::ranges::generate(noise, std::minstd_rand());
    return noise;
}

/// The page at 11 pixels to the point.
std::vector<uint8_t> DrawLarge(const std::string& content, const std::vector<std::string>& objects, int threads = 1) {
    constexpr int side = 1100;
    std::vector<uint8_t> pixels(side * side * 4, 255);
    Drawing drawing;
    drawing.job.target = PDF::PixelBuffer::Over(pixels.data(), side, side, 0, 4);
    drawing.job.device_mtx = {side / 100, 0, 0, -side / 100, 0, side};
    drawing.engine.SetOption("threads", threads);
    drawing.Draw(content, resources, objects);
    return pixels;
}

TEST(ParallelImageRenderer, GivesTheSameBytesOnAnyNumberOfThreads) {
    const std::string noise = Noise(900 * 900 * 3);
    const std::vector<std::string> photo = {ImageOf(900, 900, rgb + "/SMask 6 0 R", noise),
                                            ImageOf(700, 700, gray8, noise)};
    for (const char* matrix : {"110 0 0 110 0 0", "80 30 -30 80 25 -5", "33 0 0 33 0 0"}) {
        const std::string content = "/Half gs " + std::string(matrix) + " cm /I Do";
        EXPECT_TRUE(DrawLarge(content, photo, 1) == DrawLarge(content, photo, 4)) << matrix;
    }
}

TEST(ParallelImageRenderer, DrawsInBandsWhatItWouldDrawAtOnce) {
    const std::string noise = Noise(2000 * 2000 * 3);
    const std::string photo = ImageOf(1001, 903, rgb, noise.substr(0, 1001 * 903 * 3));
    const std::string bytes = noise.substr(0, 1500 * 1500);
    const struct {
        const char *what, *matrix;
        std::vector<std::string> objects;
    } cases[] = {
        {"upright", "100 0 0 100 0 0", {photo}},
        {"upside down", "90 0 0 -70 0 80", {photo}},
        {"turned left", "0 100 -100 0 100 0", {photo}},
        {"turned right", "0 -100 100 0 0 100", {photo}},
        {"from a coarser level", "80 0 0 80 0 0", {ImageOf(1999, 1999, rgb, noise)}},
        {"cut short", "100 0 0 100 0 0", {ImageOf(1001, 903, rgb, noise.substr(0, 1'500'000))}},
        {"a mask larger than its image",
         "100 0 0 100 0 0",
         {HexImage(2, 2, rgb + "/SMask 6 0 R", quarters), ImageOf(1500, 1500, gray8, bytes)}},
        {"a stencil", "100 0 0 100 0 0", {ImageOf(1500, 1500, "/ImageMask true", bytes)}},
    };
    for (const auto& c : cases) {
        // An image that comes a second time is kept, and so decoded whole.
        const std::string once = "q " + std::string(c.matrix) + " cm /I Do Q ";
        const std::string again = once + "1 g 0 0 100 100 re f 0 g " + once;
        EXPECT_TRUE(std::ranges::equal(DrawLarge(once, c.objects), DrawLarge(again, c.objects), [](int a, int b) {
            return std::abs(a - b) <= 1;
        })) << c.what;
    }
}

// clang-format on

}  // namespace
}  // namespace vnx::Test
