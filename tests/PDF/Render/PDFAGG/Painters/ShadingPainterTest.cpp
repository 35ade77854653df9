#include "PDF/Color/ColorManagement.h"
#include "PDF/PDFDraw.h"
#include "PDF/Render/PDFAGG/Drawing.h"
#include "Support/MakeDoc.h"
#include "Support/Resources.h"
#include "Support/Run.h"

namespace vnx::PDF {
namespace {

using namespace Test;

const std::string resources =
    "/Shading <</S 5 0 R>> /ColorSpace <</C 5 0 R>> /ExtGState <</Half <</ca .5>> >> "
    "/Pattern <</P <</PatternType 2 /Shading 5 0 R>> >>";
const std::string red_to_blue =
    " /ColorSpace /DeviceRGB /Function <</FunctionType 2 /Domain [0 1] /N 1 /C0 [1 0 0] /C1 [0 0 1]>> ";
const std::string axial = "/ShadingType 2" + red_to_blue, radial = "/ShadingType 3" + red_to_blue;
const std::string pattern_fill = "/Pattern cs /P scn 10 10 80 80 re f";
const Shade purple{127, 0, 127};

std::string Mesh(int type, const std::string& data, const std::string& entries = "") {
    return Stream("/ShadingType " + std::to_string(type) +
                      " /ColorSpace /DeviceRGB /BitsPerCoordinate 8 /BitsPerComponent 8 /BitsPerFlag 8 "
                      "/Decode [0 255 0 255 0 1 0 1 0 1] " +
                      entries,
                  data);
}

const std::string four_colors = Bytes({255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 0});
const std::string wavy_outline =
    Bytes({0, 15, 15, 0, 40, 30, 60, 15, 85, 40, 99, 60, 70, 85, 85, 99, 60, 70, 40, 85, 15, 60, 0, 40, 30});
const std::string red_square =
    Bytes({0, 0, 0, 255, 0, 0, 0, 60, 0, 255, 0, 0, 0, 0, 60, 255, 0, 0, 1, 60, 60, 255, 0, 0});

/// Red at both ends of the parameter, and green in between.
std::string ParametricMesh(int type, const std::string& data) {
    const std::string plain = "/FunctionType 2 /Domain [0 1] /N 1 ";
    return Stream(
        "/ShadingType " + std::to_string(type) +
            " /VerticesPerRow 2 /ColorSpace /DeviceRGB /BitsPerCoordinate 8 /BitsPerComponent 8 /BitsPerFlag 8 "
            "/Decode [0 100 0 100 0 4] /Function <</FunctionType 3 /Domain [0 4] /Bounds [1 3] "
            "/Encode [0 1 0 1 0 1] /Functions [<<" +
            plain + "/C0 [1 0 0] /C1 [1 0 0]>> <<" + plain + "/C0 [0 1 0] /C1 [0 1 0]>> <<" + plain +
            "/C0 [1 0 0] /C1 [1 0 0]>>]>>",
        data);
}

// clang-format off

TEST(ShadingPainter, Paints) {
    ExpectDrawings(
        resources,
        {
            {"along the axis only",
             "/S sh",
             {{10, 50, white}, {20, 9, red}, {50, 90, purple}, {90, 50, white}},
             {axial + "/Coords [20.5 0 80.5 0]"}},
            {"upright and extended",
             "/S sh",
             {{50, 5, red}, {99, 50, purple}, {50, 95, blue}},
             {axial + "/Coords [0 20.5 0 80.5] /Extend [true true]"}},
            {"an axis without length", "/S sh", {{50, 50, white}}, {axial + "/Coords [5 5 5 5] /Extend [true true]"}},
            {"an endless axis", "/S sh", {{50, 50, purple}}, {axial + "/Coords [-1000000000 0 1000000000 0]"}},
            {"a tiny axis",
             "/S sh",
             {{9, 50, red}, {90, 50, blue}},
             {axial + "/Coords [50 0 50.0000001 0] /Extend [true true]"}},
            {"sh has no background", "/S sh", {{15, 50, white}}, {axial + "/Coords [40 0 60 0] /Background [0 1 0]"}},
            {"a pattern has",
             pattern_fill,
             {{15, 50, green}, {5, 50, white}},
             {axial + "/Coords [40 0 60 0] /Background [0 1 0]"}},
            {"malformed options",
             pattern_fill,
             {{15, 50, white}, {50, 50, purple}},
             {axial + "/Coords [20.5 0 80.5 0] /Background [0] /Extend [1 1] /Domain [0] /BBox []"}},
            {"within its box",
             "/S sh 0 90 9 9 re f",
             {{9, 9, red}, {9, 60, white}, {5, 95, black}},
             {axial + "/Coords [90 0 99 0] /Extend [true true] /BBox [-1000000000 0 1000000000 50]"}},
            {"circles",
             "/S sh",
             {{50, 49, red}, {70, 49, purple}, {95, 49, white}},
             {radial + "/Coords [50 50 0 50 50 40]"}},
            {"circles in tiny units",
             "100000 0 0 100000 50 50 cm /S sh",
             {{70, 49, purple}},
             {radial + "/Coords [0 0 0 0 0 .0004]"}},
            {"the later circle lies on top",
             "/S sh",
             {{40, 49, purple}, {50, 80, white}},
             {radial + "/Coords [20 50 10 80 50 10]"}},
            {"a cone ends at its tip",
             "/S sh",
             {{25, 49, red}, {10, 49, white}},
             {radial + "/Coords [40 50 10 60 50 20] /Extend [true false]"}},
            {"circles that touch",
             "/S sh",
             {{70, 49, purple}, {20, 49, white}},
             {radial + "/Coords [30 50 0 70 50 40] /Extend [true true]"}},
            {"a function within its domain",
             "/S sh",
             {{10, 30, {26, 78, 0}}, {60, 30, white}},
             {"/ShadingType 1 /ColorSpace /DeviceRGB /Domain [.5 0 0 1] /Matrix [100 0 0 100 0 0] /Function 6 0 R",
              Stream("/FunctionType 4 /Domain [0 1 0 1] /Range [0 1 0 1 0 1]", "{0}")}},
            {"a mesh within the path",
             pattern_fill,
             {{30, 30, red}, {5, 30, white}, {80, 80, green}},
             {Mesh(4, red_square, "/Background [0 1 0]")}},
            {"a mesh has soft edges",
             "1 0 0 1 .175 .175 cm /S sh",
             {{60, 30, {255, 127, 127}}, {30, 60, {255, 127, 127}}},
             {Mesh(4, red_square)}},
            {"a speck between the pixels' centres",
             ".003 0 0 .003 20.6 30.6 cm /S sh",
             {{20, 30, {255, 181, 181}}, {21, 30, white}},
             {Mesh(4, Bytes({0, 0, 0, 255, 0, 0, 0, 255, 0, 255, 0, 0, 0, 0, 255, 255, 0, 0}))}},
            {"a function between the vertices of triangles",
             "/S sh",
             {{10, 30, red}, {50, 30, green}, {90, 30, red}},
             {ParametricMesh(5, Bytes({0, 0, 0, 255, 0, 255, 0, 255, 0, 255, 255, 255}))}},
            {"a function within a patch",
             "/S sh",
             {{10, 30, red}, {50, 30, green}, {90, 30, red}},
             {ParametricMesh(6, Bytes({0,   0,   0,   0,   80, 0,   160, 0,   255, 80,  255, 160, 255, 255, 255,
                                       255, 160, 255, 80,  255, 0,   160, 0,   80,  0,   0,   0,   255, 255}))}},
            {"a translucent mesh has no seams",
             "/Half gs /S sh",
             {{30, 29, {255, 127, 127}}, {9, 9, {255, 127, 127}}},
             {Mesh(4, red_square)}},
        });
}

TEST(ShadingPainter, AFailureLeavesNothingBehind) {
    const std::string edges = "10.3 10.3 m 80 20 l 40 70 l f";
    Drawing drawing;
    drawing.Draw("/S sh " + edges, resources, {Mesh(6, '\4' + wavy_outline + four_colors, "/BBox [0 0 20 20]")});
    EXPECT_EQ(drawing.errors.size(), 1u);
    EXPECT_TRUE(drawing.pixels == Drawing(edges).pixels);
}

TEST(ShadingPainter, PatchesHaveNoHoles) {
    const std::string dark_corners = Bytes({0, 0, 0, 0, 0, 255, 0, 0, 0, 0, 0, 255});
    const Drawing drawing("/S sh", resources, {Mesh(6, wavy_outline + dark_corners)});
    for (int y = 32; y < 70; ++y)
        for (int x = 32; x < 70; ++x)
            ASSERT_EQ(drawing.At(x, y)[0], 0) << x << ", " << y;

    // Here neighbouring cells are of different sizes.
    const Drawing colored(".9 0 0 .9 5 5 cm /S sh", resources, {Mesh(6, wavy_outline + four_colors)});
    for (int y = 32; y < 68; ++y) {
        int x = 0, end = Drawing::e_size;
        while (colored.At(x, y) == white)
            ++x;
        while (colored.At(end - 1, y) == white)
            --end;
        for (; x < end; ++x)
            ASSERT_NE(colored.At(x, y), white) << x << ", " << y;
    }
}

TEST(ShadingPainter, ALargeMeshShowsNoBands) {
    const std::string red_corners = Bytes({255, 0, 0, 255, 0, 0, 255, 0, 0, 255, 0, 0});
    for (const std::string& mesh : {Mesh(4, red_square), Mesh(6, wavy_outline + red_corners)}) {
        const auto doc = MakeDoc(OnePage("/Half gs /S sh", resources, {mesh}));
        PDFDraw draw(8 * 72);
        const PDFDraw::BitmapInfo bitmap = draw.GetBitmap(doc->GetPage(1));
        const int x = 50 * 8;
        for (int y = 42 * 8; y < 68 * 8; ++y)
            ASSERT_NEAR(bitmap.pixels[y * bitmap.stride + 4 * x + 1], 127, 1) << y;
    }
}

TEST(ShadingPainter, AThumbnailLeavesNoCoarseMeshBehind) {
    const auto draw_zoomed = [](bool after_thumbnail) {
        const auto doc = MakeDoc(OnePage("/S sh", resources, {Mesh(6, wavy_outline + four_colors)}, "/Rotate 90"));
        if (after_thumbnail)
            PDFDraw(10).GetBitmap(doc->GetPage(1));
        PDFDraw draw(8 * 72);
        const PDFDraw::BitmapInfo bitmap = draw.GetBitmap(doc->GetPage(1));
        return std::vector(bitmap.pixels, bitmap.pixels + bitmap.stride * bitmap.height);
    };
    EXPECT_TRUE(draw_zoomed(true) == draw_zoomed(false));
}

/// The share of the pixels in which a channel differs by more than `tolerance` from what Poppler draws.
double DifferenceFromPeer(const std::string& content, const std::vector<std::string>& objects, int tolerance) {
    const TempFolder folder;
    const std::string path = folder.Write("page.pdf", MakeFile(OnePage(content, resources, objects)));
    const std::string picture = RunProgram({"pdftoppm", "-r", "72", path}).output;
    constexpr int e_size = Drawing::e_size;
    const uint8_t* peer = AsBytes(picture).last(e_size * e_size * 3).data();

    const Drawing ours(content, resources, objects);
    int count = 0;
    for (int y = e_size - 1; y >= 0; --y)
        for (int x = 0; x < e_size; ++x, peer += 3)
            count += !std::ranges::equal(ours.At(x, y), std::span(peer, 3),
                                         [=](int a, int b) { return std::abs(a - b) <= tolerance; });
    return double(count) / (e_size * e_size);
}

TEST(ShadingPainter, AgreesWithAnIndependentRenderer) {
    const struct {
        const char* what;
        std::string shading;
    } cases[] = {
        {"function", "/ShadingType 1 /ColorSpace /DeviceRGB /Matrix [60 20 -20 60 30 5] /Function 6 0 R"},
        {"axial", axial + "/Coords [20 10 70 80] /Extend [true false]"},
        {"radial", radial + "/Coords [25 30 8 60 60 25] /Extend [true true]"},
        {"free form",
         Mesh(4, Bytes({0, 9, 9, 255, 0, 0, 0, 90, 20, 0, 255, 0, 0, 30, 70, 0, 0, 255, 1, 95, 95, 0, 0, 0}))},
        {"lattice",
         Mesh(5, Bytes({9, 9, 255, 0, 0, 90, 20, 0, 255, 0, 20, 80, 0, 0, 255, 95, 95, 0, 0, 0}), "/VerticesPerRow 2")},
        {"Coons", Mesh(6, wavy_outline + four_colors)},
        {"tensor", Mesh(7, wavy_outline + Bytes({30, 45, 45, 70, 70, 55, 55, 30}) + four_colors)},
        {"warped inside", Mesh(7, Bytes({0,  5,  5,  5, 35, 5, 65, 5, 95, 35, 95, 65, 95, 95, 95, 95, 65,
                                         95, 35, 95, 5, 65, 5, 35, 5, 5,  5,  5,  35, 35, 35, 35, 5}) +
                                      four_colors)},
        {"folded", Mesh(6, Bytes({0,  9,  9,  9,   130, 15,  130, 18, 20, 40, 20, 70, 20,
                                  99, 20, 95, 130, 90,  130, 90,  9,  60, 9,  30, 9}) +
                               four_colors)},
    };
    const std::string function = Stream("/FunctionType 4 /Domain [0 1 0 1] /Range [0 1 0 1 0 1]", "{ 2 copy mul }");
    for (const auto& c : cases)  // what differs is the outline, by a pixel
        EXPECT_LT(DifferenceFromPeer("/S sh", {c.shading, function}, 12), 0.04) << c.what;
}

TEST(ShadingPainter, SwatchesAgreeWithAnIndependentRenderer) {
    const std::string d65 = "/WhitePoint [.9505 1 1.089]";
    const struct {
        std::string space, color, white;
    } cases[] = {
        {"[/DeviceGray]", ".4", "1"},
        {"[/DeviceCMYK]", ".1 .7 .4 .2", "0 0 0 0"},
        {"[/CalGray <<" + d65 + " /Gamma 2.2>>]", ".4", "1"},
        {"[/CalRGB <<" + d65 +
             " /Gamma [2.2 2.2 2.2] /Matrix [.4124 .2126 .0193 .3576 .7152 .1192 .1805 .0722 .9505]>>]",
         ".8 .5 .3", "1 1 1"},
        {"[/Lab <<" + d65 + ">>]", "50 50 0", "100 0 0"},
        {"[/ICCBased 7 0 R]", ".8 .5 .3", "1 1 1"},
        {"[/Indexed /DeviceRGB 1 <FFFFFF 208040>]", "1", "0"},
        {"[/Separation /Gold /DeviceCMYK <</FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0 0 0] /C1 [0 .3 1 .1]>>]", ".8",
         "0"},
        {"[/DeviceN [/A /B] /DeviceCMYK 6 0 R]", ".6 .3", "0 0"},
    };
    const std::string tint = Stream("/FunctionType 4 /Domain [0 1 0 1] /Range [0 1 0 1 0 1 0 1]", "{ 0 0 }");
    for (const bool is_managed : {true, false}) {
        CMS::SetColorManagement(is_managed);
        for (const auto& c : cases) {
            const std::vector<std::string> objects = {c.space, tint, Stream("/N 3", "")};
            const auto swatch = [](const std::string& color) { return "/C cs " + color + " scn 0 0 100 100 re f"; };
            EXPECT_EQ(DifferenceFromPeer(swatch(c.color), objects, 20), 0) << c.space << is_managed;
            Drawing(swatch(c.white), resources, objects).Expect({{50, 50, white}}, c.space);
        }
    }
}

// clang-format on

}  // namespace
}  // namespace vnx::PDF
