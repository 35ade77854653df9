// What patterns, shadings, masks and images look like in packages, beside the pages that they come from.

#include <gmock/gmock.h>

#include "PDF2XPS/PDF2XPS.h"
#include "PDF2XPS/Paint/PaintWriter.h"
#include "SDF/Damage.h"
#include "Support/MakeDoc.h"
#include "Support/Repeated.h"
#include "Support/Run.h"
#include "Support/XpsChecks.h"

namespace vnx::pdf2xps {
namespace {

using namespace Test;

/// Converts a page, and returns the notes of what was left out.
std::vector<SDF::DamageNote> Convert(PDF::PDFDoc& doc, const std::string& path) {
    xps::WriteContext context;
    WritePackageFile(UString::FromUtf8(path), [&](PackageWriter& package) {
        PDF2XPS converter(doc, {}, context, package);
        converter.ProcessPage(doc.GetPage(1));
        return converter.WriteDocumentParts(doc);
    });
    CheckXps(path);
    return SDF::GetDamageNotes(doc.GetSDFDoc());
}

/// The first page of 100 by 100 points, as 10 by 10 colours: readers place the edges of patterns a little differently.
std::vector<double> ReduceDrawing(const std::vector<std::string>& command) {
    constexpr size_t e_size = 100, e_block = 10;
    const std::string image = RunProgram(command).output;
    const std::string_view pixels =
        std::string_view(image).substr(std::min(image.find("\n255\n"), image.size() - 5) + 5);
    std::vector<double> colors(3 * e_block * e_block);
    if (pixels.size() == 3 * e_size * e_size)
        for (size_t i = 0; i < pixels.size(); ++i) {
            const size_t x = i / 3 % e_size, y = i / 3 / e_size;
            colors[(y / e_block * e_block + x / e_block) * 3 + i % 3] += static_cast<uint8_t>(pixels[i]) / 100.0;
        }
    return colors;
}

const std::string e_function = "/Function <</FunctionType 2 /Domain [0 1] /C0 [1 0 0] /C1 [0 0 1] /N 1>>";

std::string Tile(std::string_view entries, std::string_view content) {
    return Stream("/PatternType 1 /TilingType 1 /Resources <<>> " + std::string(entries), content);
}
std::string Mask(std::string_view kind, std::string_view group, std::string_view content) {
    return "/S /" + std::string(kind) + " /G " + std::string(group) + " " + std::string(content);
}
std::string Group(std::string_view entries, std::string_view content) {
    return Stream("/Type /XObject /Subtype /Form /Group <</S /Transparency /CS /DeviceGray>> " + std::string(entries),
                  content);
}

TEST(PaintWriter, PaintsLikeThePage) {
    const std::string pattern = "/Pattern <</P 5 0 R>> /ColorSpace <</U [/Pattern /DeviceRGB]>>";
    const std::string shading = "/Shading <</S 5 0 R>>", mask = "/ExtGState <</M <</SMask 5 0 R>> >>";
    const std::string image = "/XObject <</X 5 0 R>>";
    const std::string paint = "/Pattern cs /P scn 10 10 80 80 re f";
    const std::string cells = "1 0 0 rg 0 0 5 5 re f 0 0 1 rg 5 5 5 5 re f";
    const std::string picture = "/Type /XObject /Subtype /Image /Width 80 /Height 80 /BitsPerComponent 8 ";
    std::string samples;
    for (int i = 0; i < 80 * 80; ++i)
        samples += {static_cast<char>(i % 80 * 3), static_cast<char>(i / 80 * 3), '\x40'};
    const std::string light(80 * 40, '\xFF'), dark(80 * 40, '\x20');

    const std::string rows = Repeated("0000000000FFFFFFFFFF", 80);

    // clang-format off
    const struct {
        const char* what;
        std::string content, resources;
        std::vector<std::string> objects;
    } cases[] = {
        {"cells apart", paint, pattern, {Tile("/PaintType 1 /BBox [0 0 10 10] /XStep 14 /YStep -12", cells)}},
        {"cells that overlap",
         paint,
         pattern,
         {Tile("/PaintType 1 /BBox [0 0 25 25] /XStep 10 /YStep 12 /Matrix [1 0 0 1 3 4]",
               "1 0 0 RG 0 0 m 25 25 l S 0 .6 0 RG 0 25 m 25 0 l S")}},
        {"one cell, far from its origin",
         paint,
         pattern,
         {Tile("/PaintType 1 /BBox [0 0 60 60] /XStep 1000 /YStep 1000 /Matrix [1 0 0 1 -980 1015]",
               cells + " 20 20 40 40 re f")}},
        {"under a scaled matrix",
         "0.1 0 0 0.1 0 0 cm /Pattern cs /P scn 100 100 800 800 re f",
         pattern,
         {Tile("/PaintType 1 /BBox [0 0 10 10] /XStep 10 /YStep 10", cells)}},
        {"in two colours",
         "/U cs 1 0 0 /P scn 10 10 40 80 re f 0 0 1 /P scn 50 10 40 80 re f",
         pattern,
         {Tile("/PaintType 2 /BBox [0 0 10 10] /XStep 10 /YStep 10", "0 0 5 10 re f")}},
        {"a stroke",
         "/Pattern CS /P SCN 20 w 30 30 40 40 re S",
         pattern,
         {Tile("/PaintType 1 /BBox [0 0 10 10] /XStep 10 /YStep 10", cells)}},
        {"a large tile",
         paint,
         pattern,
         {Tile("/PaintType 1 /BBox [0 0 40 40] /XStep 40 /YStep 40",
               [] {
                   std::string dots;
                   for (int i = 0; i < 400; ++i)
                       dots += std::to_string(i % 20 * 2) + " " + std::to_string(i / 20 * 2) + " 1 1 re f ";
                   return dots;
               }())}},
        {"a pattern of patterns",
         paint,
         pattern,
         {Stream("/PatternType 1 /TilingType 1 /PaintType 1 /BBox [0 0 40 40] /XStep 40 /YStep 40 "
                 "/Resources <</Pattern <</P 6 0 R>> >>",
                 "/Pattern cs /P scn 5 5 30 30 re f"),
          Tile("/PaintType 1 /BBox [0 0 10 10] /XStep 10 /YStep 10", cells)}},
        {"a shading pattern",
         paint,
         pattern,
         {"/PatternType 2 /Shading <</ShadingType 2 /ColorSpace /DeviceRGB /Coords [20 0 80 30] " + e_function + ">>"}},
        {"text in one",
         "/Pattern cs /P scn BT /F 120 Tf 0 10 Td (M) Tj ET",
         pattern + " /Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold>> >>",
         {"/PatternType 2 /Shading <</ShadingType 2 /ColorSpace /DeviceRGB /Coords [20 0 80 30] /Extend [true true] " +
          e_function + ">>"}},
        {"one with an edge",
         paint,
         pattern,
         {"/PatternType 2 /Shading <</ShadingType 2 /ColorSpace /DeviceRGB /BBox [20 20 60 60] /Coords [20 0 80 30] " +
          e_function + ">>"}},
        {"extended to one side",
         "/S sh",
         shading,
         {"/ShadingType 2 /ColorSpace /DeviceRGB /Coords [30 0 70 0] /Extend [false true] " + e_function}},
        {"a glow",
         "/S sh",
         shading,
         {"/ShadingType 3 /ColorSpace /DeviceRGB /Coords [45 45 5 50 50 40] /Extend [true false] " + e_function}},
        {"a glow from outside",
         "/S sh",
         shading,
         {"/ShadingType 3 /ColorSpace /DeviceRGB /Coords [50 50 40 55 50 10] /Extend [false false] " + e_function}},
        {"a cone",
         "/S sh",
         shading,
         {"/ShadingType 3 /ColorSpace /DeviceRGB /Coords [25 50 5 70 50 20] /Extend [false false] " + e_function}},
        {"a function of two places",
         "/S sh",
         shading,
         {"/ShadingType 1 /ColorSpace /DeviceRGB /Matrix [80 0 0 80 10 10] /Function 6 0 R",
          Stream("/FunctionType 4 /Domain [0 1 0 1] /Range [0 1 0 1 0 1]", "{2 copy mul}")}},
        {"a simple mask",
         "/M gs 1 0 0 rg 10 10 80 80 re f",
         mask,
         {Mask("Luminosity", "6 0 R", ""), Group("/BBox [0 0 100 100]", ".5 g 20 20 30 60 re f")}},
        {"a mask of light over dark",
         "/M gs 1 0 0 rg 10 10 80 80 re f",
         mask,
         {Mask("Luminosity", "6 0 R", ""), Group("/BBox [0 0 100 100]", "1 g 20 20 60 60 re f 0 g 40 40 9 9 re f")}},
        {"a mask that shows outside",
         "/M gs 1 0 0 rg 10 10 80 80 re f",
         mask,
         {Mask("Luminosity", "6 0 R", "/BC [.5]"), Group("/BBox [30 30 60 60]", "1 g 30 30 20 60 re f")}},
        {"a mask of opacities",
         "2 0 0 2 0 0 cm /M gs .5 0 0 .5 0 0 cm 1 0 0 rg 10 10 80 80 re f",
         mask,
         {Mask("Alpha", "6 0 R", ""), Group("/BBox [0 0 50 50]", "10 10 15 30 re f")}},
        {"a mask of opacities, turned round",
         "/M gs 1 0 0 rg 10 10 80 80 re f",
         mask,
         {Mask("Alpha", "6 0 R", "/TR <</FunctionType 2 /Domain [0 1] /C0 [1] /C1 [0] /N 1>>"),
          Group("/BBox [0 0 100 100]", "20 20 30 60 re f")}},
        {"a picture in the page's own gray",
         "80 0 0 80 10 10 cm /X Do",
         "/ColorSpace <</DefaultGray [/Separation /Tint /DeviceRGB <</FunctionType 2 /Domain [0 1] /C0 [1 0 0] /C1 "
         "[0 0 1] /N 1>>]>> " +
             image,
         {Stream(picture + "/ColorSpace /DeviceGray", light + dark)}},
        {"large pixels",
         "q 80 0 0 40 10 10 cm BI /W 2 /H 1 /BPC 8 /CS /RGB /F /AHx ID FF0000 0000FF> EI Q 80 0 0 40 10 50 cm /X Do",
         image,
         {Stream("/Type /XObject /Subtype /Image /Width 2 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceRGB /SMask 6 0 R",
                 samples.substr(0, 6)),
          Stream("/Type /XObject /Subtype /Image /Width 2 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceGray",
                 "\xFF\x20")}},
        {"a picture", "80 0 0 80 10 10 cm /X Do", image, {Stream(picture + "/ColorSpace /DeviceRGB", samples)}},
        {"one that names no mask",
         "80 0 0 80 10 10 cm /X Do",
         image,
         {Stream(picture + "/ColorSpace /DeviceRGB /SMask /None /Mask /None", samples)}},
        {"one with a mask",
         "80 0 0 80 10 10 cm /X Do",
         image,
         {Stream(picture + "/ColorSpace /DeviceRGB /SMask 6 0 R", samples),
          Stream(picture + "/ColorSpace /DeviceGray", light + dark)}},
        {"one whose mask replaces the state's",
         "/M gs 80 0 0 80 10 10 cm /X Do",
         "/ExtGState <</M <</SMask 7 0 R>> >> /XObject <</X 5 0 R>>",
         {Stream(picture + "/ColorSpace /DeviceRGB /SMask 6 0 R", samples),
          Stream(picture + "/ColorSpace /DeviceGray", light + dark), Mask("Luminosity", "8 0 R", ""),
          Group("/BBox [0 0 100 100]", "q Q")}},
        {"a turned and squeezed shading",
         "/Pattern cs .5 1 -.5 2 50 0 cm /P scn 0 0 40 40 re f",
         pattern,
         {"/PatternType 2 /Matrix [1 .5 -1 3 0 0] /Shading <</ShadingType 2 /ColorSpace /DeviceRGB /Coords [20 0 80 "
          "30] /Extend [true true] " +
          e_function + ">>"}},
        {"a squeezed glow",
         "/Pattern cs /P scn 10 10 80 80 re f",
         pattern,
         {"/PatternType 2 /Matrix [2 0 0 1 0 0] /Shading <</ShadingType 3 /ColorSpace /DeviceRGB /Coords [20 50 5 25 "
          "50 20] /Extend [true true] " +
          e_function + ">>"}},
        {"one in a masked state",
         "/M gs 80 0 0 80 10 10 cm /X Do",
         "/ExtGState <</M <</SMask 8 0 R>> >> /XObject <</X 5 0 R>>",
         {Stream(picture + "/ColorSpace /DeviceRGB /Mask 6 0 R", samples),
          Stream("/Type /XObject /Subtype /Image /Width 8 /Height 2 /BitsPerComponent 1 /ImageMask true", "\x0F\x0F"),
          "/None true", Mask("Alpha", "9 0 R", ""), Group("/BBox [0 0 100 100]", "20 20 60 30 re f")}},
        {"a stencil in a pattern",
         "/Pattern cs /P scn 80 0 0 80 10 10 cm BI /W 80 /H 80 /IM true /BPC 1 /F /AHx ID " + rows + "> EI",
         pattern,
         {Tile("/PaintType 1 /BBox [0 0 10 10] /XStep 10 /YStep 10", "1 g 0 0 10 10 re f " + cells)}},
        {"a blend mode",
         "0 1 1 rg 10 10 60 60 re f /M gs 1 1 0 rg 30 30 60 60 re f",
         "/ExtGState <</M <</BM /Multiply>> >>",
         {}},
    };
    // clang-format on
    for (const auto& c : cases) {
        const TempFolder folder;
        const auto doc = MakeDoc(OnePage(c.content, c.resources, c.objects));
        const std::string source = SaveIn(folder, *doc), path = folder / "out.xps";
        for (const SDF::DamageNote& note : Convert(*doc, path))
            ADD_FAILURE() << c.what << ": " << note.ToString();
        EXPECT_THAT(ReduceDrawing({"mutool", "draw", "-q", "-F", "ppm", "-r", "72", "-o", "-", path}),
                    testing::Pointwise(testing::DoubleNear(45), ReduceDrawing({"pdftoppm", "-r", "72", source})))
            << c.what;
    }
}

TEST(PaintWriter, EndsWhateverItIsGiven) {
    const std::string pattern = "/Pattern <</P 5 0 R>>", paint = "/Pattern cs /P scn 0 0 99 99 re f 1 g 1 1 3 3 re f";
    const auto nest = [](const std::string& start, const std::string& kind, const std::string& end) {
        std::vector<std::string> objects;
        for (int i = 6; i < 36; ++i)
            objects.push_back(Stream(start + "/Resources <<" + kind + " <</P " + std::to_string(i) + " 0 R>> >>", end));
        objects.push_back(Stream(start + "/Resources <<>>", "0 0 9 9 re f"));
        return objects;
    };
    // clang-format off
    const struct {
        const char* what;
        std::string resources;
        std::vector<std::string> objects;
        std::string content;
    } cases[] = {
        {"a tiny step", pattern, {Tile("/PaintType 1 /BBox [0 0 9 9] /XStep 1e-9 /YStep 9", "0 0 9 9 re f")}, paint},
        {"no step", pattern, {Tile("/PaintType 1 /BBox [0 0 9 9] /XStep 0 /YStep 9", "0 0 9 9 re f")}, paint},
        {"patterns that double", pattern,
         nest("/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 9 9] /XStep 9 /YStep 9 ", "/Pattern",
              "/Pattern cs /P scn 0 0 9 9 re f 1 1 9 9 re f"),
         paint},
        {"masks that draw themselves",
         "/ExtGState <</P <</SMask <</S /Luminosity /G 5 0 R>> >> >>",
         {Stream("/Type /XObject /Subtype /Form /BBox [0 0 9 9] /Group <</S /Transparency>> /Resources "
                 "<</XObject <</X 5 0 R>> /ExtGState <</P <</SMask <</S /Alpha /G 5 0 R>> >> >> >>",
                 "/P gs /X Do 0 0 9 9 re f")},
         "/P gs 0 0 99 99 re f"},
        {"numbers without end",
         "/Shading <</S 5 0 R>>",
         {"/ShadingType 2 /ColorSpace /DeviceRGB /Domain [0 0] /Coords [0 0 1e300 1e-300] " + e_function},
         "1e-30 0 0 1e30 0 0 cm /S sh"},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const TempFolder folder;
        Convert(*MakeDoc(OnePage(c.content, c.resources, c.objects)), folder / "out.xps");
    }
}

}  // namespace
}  // namespace vnx::pdf2xps
