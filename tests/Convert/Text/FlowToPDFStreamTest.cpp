#include <gtest/gtest.h>

#include "Convert/Text/FlowToPDFStream.h"
#include "Layout/Text/SimpleTextStyle.h"
#include "PDF/ElementReader.h"
#include "PDF/Font/Subst/StdFontSingleton.h"
#include "SDF/StreamFilters.h"
#include "Support/Bytes.h"
#include "Support/Run.h"

namespace vnx::PDF {
namespace {

using namespace Test;

/// What the page shows: paths with colour and box, texts with their end, images with their box.
std::string Describe(const Page& page) {
    std::ostringstream out;
    ElementReader reader;
    reader.Begin(page);
    while (const Element* element = reader.Next()) {
        CommonRect box;
        if (element->GetType() == Element::e_path && element->GetBBox(box)) {
            out << "path " << element->GetGState()->GetStrokeColor().Get(0) << " " << box.x1 << ',' << box.y1 << ' '
                << box.x2 << ',' << box.y2 << '\n';
        } else if (element->GetType() == Element::e_text) {
            const Point end = element->GetTextMatrix().Mult(element->GetTextEndPoint());
            out << "text " << element->GetTextString().ConvertToUtf8() << ' ' << end.x << ',' << end.y << '\n';
        } else if (element->GetType() == Element::e_image && element->GetBBox(box)) {
            out << "image " << box.x1 << ',' << box.y1 << ' ' << box.x2 << ',' << box.y2 << '\n';
        }
    }
    return out.str();
}

TEST(FlowToPDFStream, DrawsFromThePen) {
    FT::FreeTypeLibrary library;
    const auto program = SDF::ReadDecodedStream(*Fnt::StdFontSingleton::Get(Font::e_courier)->GetEmbeddedFont());
    FT::FreeTypeFace face(library, program);
    const uint32_t a = face.GetGlyphIndex('a');
    const std::vector<ShapedGlyph> glyphs = {
        {0,    0, a, 240},
        {240,  0, a, 240},
        {4000, 0, a, 240}
    };
    const std::string png = Python("out(written(Image.new('RGB', (2, 1)), 'png'))");
    Layout::SimpleTextStyle style;
    style.SetPointSize(10);

    PDFDoc doc;
    FlowToPDFStream stream(doc);
    stream.BeginPage(8000, 4000);
    stream.Move({400, 400});
    stream.SetTextStyle(style);
    stream.SelectFontFace(face);
    stream.ShowGlyphs(glyphs);
    stream.SetLineWidth(40);
    stream.SetLineColor(0xFFFF0000);
    stream.DrawLine({400, 0});
    stream.DrawLine({0, 400});
    stream.SetLineColor(0xFF000000);
    stream.DrawLine({-400, 0});
    stream.DrawImage({AsBytes(png), 20, 10});
    stream.EndPage();

    ASSERT_EQ(doc.GetPageCount(), 1);
    EXPECT_EQ(Describe(doc.GetPage(1)),
              "text aa 22,90\n"
              "text a 116,90\n"
              "path 1 9.5,79.5 20.5,90.5\n"
              "path 0 9.5,79.5 20.5,80.5\n"
              "image 10,70 30,80\n");
}

}  // namespace
}  // namespace vnx::PDF
