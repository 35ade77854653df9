/*
 * Renders one-page documents built in memory through the GDI+ engine and checks the resulting
 * pixels, in several tests against the built-in engine given the same document. MakePage supplies
 * fixed resources that a content string can name, Draw turns the document into a 100 by 100
 * picture with the error text gathered on the way, and CountDifferences compares two pictures. The
 * canvas, device and PDFDraw tests skip Draw and look at what reaches their own target.
 */
#include <gtest/gtest.h>

#include "PDF/ElementReader.h"
#include "PDF/PDFDraw.h"
#include "PDF/Render/GDIPlusRasterizer.h"
#include "Platform/MemoryDevice.h"
#include "Platform/PixelCanvas.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

// The references 5 to 17 point at the objects MakePage lists, in list order. Inserting an object
// anywhere but at the end of that list shifts the later ones and breaks these numbers.
const std::string resources =
    "/Font <</F <</Subtype /Type1 /BaseFont /Helvetica-Bold>> /T3 5 0 R>> /ExtGState <</Half <</ca 0.5>>>> "
    "/ColorSpace <</Tinted [/Pattern /DeviceRGB] "
    "/None [/Separation /None /DeviceGray <</FunctionType 2 /Domain [0 1] /C0 [1] /C1 [0] /N 1>>]>> /Pattern <</Checks "
    "7 0 R /Plain 8 0 R /Dust 9 0 R>> "
    "/XObject <</Form 10 0 R /Soft 11 0 R /Keyed 13 0 R /Cut 14 0 R /Stencil 15 0 R /Broken 16 0 R /Shape 17 0 R>>";

// The braced list starts at object 5: the Type 3 font, its glyph as 6, the patterns as 7 to 9, the
// form as 10 and the images and their masks as 11 to 17. The form's own content names /Form again,
// so a case that draws it also covers a form that refers to itself.
std::unique_ptr<PDFDoc> MakePage(const std::string& content, const std::string& page_entries = "") {
    const std::string tile = "/PatternType 1 /TilingType 1 /Resources <<>> /BBox [0 0 10 10] ";
    const std::string image = "/Subtype /Image /Width 2 /Height 2 /BitsPerComponent 8 ";
    // The s suffix keeps the zero bytes, the first of which would otherwise end the string. The
    // twelve bytes are a red, a green, a blue and a black pixel, so the /Mask of [255 255 0 0 0 0]
    // hides just the red one.
    const std::string rgb = image + "/ColorSpace /DeviceRGB ", samples = "\xFF\0\0\0\xFF\0\0\0\xFF\0\0\0"s;
    return MakeDoc(OnePage(
        content, resources,
        {"/Subtype /Type3 /FontMatrix [0.1 0 0 0.1 0 0] /FontBBox [0 0 10 10] /FirstChar 97 /LastChar 97 /Widths [10] "
         "/CharProcs <</a 6 0 R>> /Encoding <</Differences [97 /a]>>",
         Stream("", "10 0 0 0 10 10 d1 0 0 5 10 re f"),
         Stream(tile + "/PaintType 1 /XStep 20 /YStep 20 /Matrix [1 0 0 1 5 0]", "1 0 0 rg 0 0 15 15 re f"),
         Stream(tile + "/PaintType 2 /XStep 20 /YStep 10", "0 0 10 10 re f"),
         Stream(tile + "/PaintType 1 /XStep 0.001 /YStep 0.001", "0 0 1 1 re f"),
         Stream("/Subtype /Form /BBox [0 0 20 20] /Matrix [2 0 0 1 10 10]", "0 1 0 rg 0 0 90 90 re f /Form Do"),
         Stream(rgb + "/SMask 12 0 R", samples),
         Stream("/Subtype /Image /Width 1 /Height 2 /BitsPerComponent 8 /ColorSpace /DeviceGray", "\x80\xFF"),
         Stream(rgb + "/Mask [255 255 0 0 0 0]", samples), Stream(rgb + "/Mask 15 0 R", samples),
         Stream("/Subtype /Image /Width 2 /Height 2 /ImageMask true", "\x40\x80"),
         Stream(rgb + "/Filter /Nonsense", ""),
         Stream("/Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceRGB /Mask 15 0 R", "abc")},
        page_entries));
}

struct Picture {
    std::vector<uint8_t> bytes;
    std::string errors;
};

Picture Draw(PDFRasterizer& rasterizer, const PDFDoc& doc, int components = 4) {
    // Four components start out white. With five, the bytes start at 0, which is no ink and
    // therefore white as well. The last byte of a pixel is its alpha, which the loop makes opaque
    // for both formats.
    Picture picture{std::vector<uint8_t>(100 * 100 * components, components == 4 ? 255 : 0), {}};
    for (size_t alpha = components - 1; alpha < picture.bytes.size(); alpha += components)
        picture.bytes[alpha] = 255;
    rasterizer.SetImageSmoothing(false);
    // The callback appends to the string of this call's picture, so it has to be set again for
    // each drawing, even when the caller reuses the rasterizer.
    rasterizer.SetErrorReportProc([](const char* text, void* data) { *static_cast<std::string*>(data) += text; },
                                  &picture.errors);
    const Page page = doc.GetPage(1);
    rasterizer.Rasterize(page, picture.bytes.data(), 100, 100, 0, components, false, page.GetDefaultMatrix(true));
    return picture;
}

Picture Draw(PDFRasterizer::Type type, const PDFDoc& doc, int components = 4) {
    PDFRasterizer rasterizer(type);
    return Draw(rasterizer, doc, components);
}

/// Bytes that differ by more than the edges of two renderers do.
int CountDifferences(const Picture& a, const Picture& b) {
    int count = 0;
    // The second picture is read at the first one's indices, so both must have the same component
    // count. Bytes are promoted to int before the subtraction, so 0 - 255 gives -255 and does not
    // wrap.
    for (size_t i = 0; i < a.bytes.size(); ++i)
        count += std::abs(a.bytes[i] - b.bytes[i]) > 100;
    return count;
}

TEST(GDIPlusRasterizer, DrawsWhatTheBuiltInEngineDraws) {
    // The last case first fills a plain black square, because the /None colorant leaves no marks
    // and the page would otherwise stay blank and fail the comparison below.
    const char* const cases[] = {
        "1 0 0 rg 10 10 80 80 re 30 30 40 40 re f*",
        "0 0 1 RG 10 w 1 j 20 20 m 80 20 l 80 80 l s",
        "8 w 2 J [10 20] 5 d 10 50 m 90 50 l S",
        "q 20 20 30 30 re W n 0 0 99 99 re f Q 60 60 9 9 re f",
        "1 0 0 rg 10 20.5 80 0 re 30.5 10 0 80 re f",
        "/Form Do",
        "/Pattern cs /Checks scn 0 0 100 50 re f",
        "/Tinted CS 0 0 1 /Plain SCN 20 w 0 50 m 100 50 l S",
        "BT /F 70 Tf 10 20 Td (HI) Tj ET",
        "BT 7 Tr /F 70 Tf 10 20 Td (HI) Tj ET 0 0 100 40 re f",
        "BT 1 0 0 rg /T3 40 Tf 10 20 Td (aba) Tj ET",
        "80 0 0 80 10 10 cm /Soft Do",
        "80 0 0 80 10 10 cm /Keyed Do",
        "0 80 80 0 10 10 cm /Cut Do",
        "0 1 0 rg 80 0 0 80 10 10 cm /Stencil Do",
        "80 0 0 80 10 10 cm /Shape Do",
        "80 0 0 80 10 10 cm BI /W 2 /H 1 /BPC 8 /CS /G /F /AHx ID 00FF> EI",
        "0 0 50 50 re f /None cs 1 scn 0 0 100 100 re f 100 0 0 100 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /None ID a EI",
    };
    // The blank page sets the scale for the allowed error. A black 50 by 50 square differs from it
    // in 2500 * 3 = 7500 bytes, so fewer than 750 may differ between the engines. A picture that
    // stays blank gives 0 < 0 and fails, even if both engines agree.
    const Picture blank = Draw(PDFRasterizer::e_GDIPlus, *MakePage(""));
    for (const char* content : cases) {
        const auto doc = MakePage(content);
        const Picture picture = Draw(PDFRasterizer::e_GDIPlus, *doc);
        EXPECT_EQ(picture.errors, "") << content;
        EXPECT_LT(CountDifferences(picture, Draw(PDFRasterizer::e_BuiltIn, *doc)),
                  CountDifferences(picture, blank) / 10)
            << content;
    }
}

TEST(GDIPlusRasterizer, WhatCannotBeDrawnCostsOnlyItself) {
    // The second string is the error text to expect, empty where the content must be passed over
    // silently. /Dust steps by 0.001, so a 9 by 9 area would need 9000 * 9000 = 81 million cells.
    const std::pair<const char*, const char*> cases[] = {
        {"0 0 0 0 0 0 cm 0 0 9 9 re B /Soft Do",                    ""                         },
        {"[0 0] 0 d 0 0 m 9 0 l S [-1 2] 0 d 0 0 m 9 0 l S",        ""                         },
        {"0 w [0.0000001] -5 d -99999999999 0 m 99999999999 9 l S", ""                         },
        {"0.0000001 0 0 99999999 0 0 cm /Soft Do",                  ""                         },
        {"/Pattern cs /Dust scn 0 0 9 9 re f",                      "too many cells in pattern"},
        {"9 0 0 9 0 0 cm /Broken Do",                               "Unknown filter"           },
    };
    for (const auto& [content, error] : cases) {
        // The q and Q keep the matrix, dash and colour space of the case away from the rectangle
        // that follows. That rectangle shows whether drawing went on afterwards.
        const Picture picture =
            Draw(PDFRasterizer::e_GDIPlus, *MakePage("q "s + content + " Q /Half gs 9 0 0 rg 50 50 50 50 re f"));
        EXPECT_EQ(picture.errors.empty(), *error == 0) << content << picture.errors;
        EXPECT_NE(picture.errors.find(error), std::string::npos) << picture.errors;
        // Pixel 75 of the top row lies in the half-transparent red rectangle over white. Bytes run
        // blue, green, red, alpha: blue becomes 255 * 0.5, about 128, while red stays 255 because
        // the 9 given to rg is clamped to 1.
        EXPECT_NEAR(picture.bytes[4 * 75], 128, 1) << content;
        EXPECT_EQ(picture.bytes[4 * 75 + 2], 255) << content;
    }
}

TEST(GDIPlusRasterizer, AnnotationsLieOverThePageInEitherFormat) {
    // The form's box maps to 10..50 by 10..30, which has the size of the /Rect, so it is moved by
    // 30 both ways without scaling. Its green covers x from 40 to 80 and overlaps the black half
    // up to 50, where the drawing order shows.
    const auto doc = MakePage("0 0 50 100 re f", "/Annots [<</Subtype /Stamp /Rect [40 40 80 60] /AP <</N 10 0 R>>>>]");
    for (const int components : {4, 5}) {
        const Picture picture = Draw(PDFRasterizer::e_GDIPlus, *doc, components);
        EXPECT_EQ(CountDifferences(picture, Draw(PDFRasterizer::e_BuiltIn, *doc, components)), 0) << components;
    }
}

TEST(GDIPlusRasterizer, ShowsAnImageThatWasChanged) {
    const auto doc = MakePage("100 0 0 100 0 0 cm /Cut Do");
    // Both drawings share one rasterizer, so an image it kept from the first would show up in the
    // second.
    PDFRasterizer rasterizer(PDFRasterizer::e_GDIPlus);
    EXPECT_EQ(Draw(rasterizer, *doc).bytes[2], 255);
    const uint8_t black[12] = {};
    // Object 14 is /Cut. Its stencil's first bit is 0, which leaves the top left pixel visible, so
    // the new black data must turn that pixel's red byte from 255 to 0.
    doc->GetSDFDoc().GetObj(14)->SetStreamData(black, sizeof black);
    EXPECT_EQ(Draw(rasterizer, *doc).bytes[2], 0);
}

TEST(GDIPlusRasterizer, DrawsOntoACanvasAndADevice) {
    const auto doc = MakePage("1 0 0 rg 0 50 50 50 re f");
    const Page page = doc->GetPage(1);
    std::vector<uint32_t> pixels(100 * 100);
    Platform::PixelCanvas canvas(reinterpret_cast<uint8_t*>(pixels.data()), 100, 100);
    ElementReader reader;
    GDIPlusRasterizer().Rasterize(
        {.reader = reader, .page = page, .job = {.device_mtx = page.GetDefaultMatrix(true)}, .canvas = &canvas});
    EXPECT_TRUE(canvas.Finish());
    // The rectangle ends at x = 50. Pixel 49 is opaque red and pixel 50 keeps the zero it started
    // with, since no white page is laid under the drawing.
    EXPECT_EQ(std::pair(pixels[49], pixels[50]), std::pair(0xFFFF0000u, 0u));

    Platform::MemoryDevice device({.dpi_x = 144, .dpi_y = 144});
    device.BeginPage(200, 200);
    PDFRasterizer(PDFRasterizer::e_GDIPlus).Rasterize(page, device, page.GetDefaultMatrix(true));
    // At 144 dpi a unit is two pixels, so the 50-unit square ends after pixel 99 in both
    // directions. Green tells the red inside, 0, from the white outside, 255.
    EXPECT_EQ(device.GetRow(99)[99].green, 0);
    EXPECT_EQ(device.GetRow(99)[100].green, 255);
}

/// Counts what it is given.
class CountingCanvas : public Platform::Canvas {
public:
    void SetAntiAliasing(bool) override {}
    void Save() override {}
    void Restore() override {}
    void Clip(const Path&, const Common::Matrix2D&, FillRule) override {}
    void ClipToStroke(const Path&, const Common::Matrix2D&, const Pen&) override {}
    CommonRect GetClipBounds() const override { return {0, 0, 1000, 1000}; }
    void Fill(const Path&, const Common::Matrix2D& matrix, FillRule, Color) override {
        ++fills;
        // Page space has its origin at the bottom, so (0, 100) is the page's top left corner. Each
        // fill overwrites the last one's result.
        corner = matrix.Mult(Point{0, 100});
    }
    void Stroke(const Path&, const Common::Matrix2D&, const Pen&, Color) override {}
    void DrawBitmap(const Platform::Bitmap&, const Common::Matrix2D& matrix, bool) override {
        ++bitmaps;
        // A bitmap starts at its top left, so its corner is the origin here.
        corner = matrix.Mult(Point{0, 0});
    }

    int fills = 0, bitmaps = 0;
    Point corner;
};

TEST(PDFDraw, FillsARectangleOfACanvasWithPathsOrWithABitmap) {
    const auto doc = MakePage("1 0 0 rg 0 50 50 50 re f 0 0 9 9 re f");
    for (const auto type : {PDFRasterizer::e_GDIPlus, PDFRasterizer::e_BuiltIn}) {
        CountingCanvas canvas;
        PDFDraw draw;
        draw.SetRasterizerType(type);
        // The page is 100 units wide and the target 50, so it is drawn at half size with its top
        // left corner at (20, 30). GDI+ passes on the two rectangles as two fills, while the
        // built-in engine hands over one finished bitmap.
        draw.DrawInRect(doc->GetPage(1), canvas, {20, 30, 70, 80});
        EXPECT_EQ(std::pair(canvas.fills, canvas.bitmaps),
                  type == PDFRasterizer::e_GDIPlus ? std::pair(2, 0) : std::pair(0, 1));
        EXPECT_NEAR(canvas.corner.x, 20, 0.5);
        EXPECT_NEAR(canvas.corner.y, 30, 0.5);
    }
}

}  // namespace
}  // namespace vnx::PDF
