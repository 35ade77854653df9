#include <gtest/gtest.h>

#include "PDF/ElementReader.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(Element, KnowsItsBox) {
    // clang-format off
    const struct {
        const char *what, *content;
        CommonRect expected;
    } cases[] = {
        {"a stroked rectangle", "2 w 10 10 -5 5 re S", {4, 9, 11, 16}},
        {"a mitered triangle", "2 w 0 0 m 5 5 l 9 0 l s", {-10, -10, 19, 15}},
        {"one segment", "2 w 0 0 m 5 5 l S", {-1, -1, 6, 6}},
        {"a hairline", "0 w 0 0 m 5 0 l S", {-0.001, -0.001, 5.001, 0.001}},
        {"control points", "0 0 m 1 9 2 -9 3 0 c f", {0, -9, 3, 9}},
        {"no points", "h f", {}},
        {"an image", "2 0 0 3 10 20 cm BI /W 1 /H 1 /IM true ID x EI", {10, 20, 12, 23}},
        {"a form at an angle", "/A Do", {-10, 0, 10, 20}},
        {"a shading whose function has a matrix", "2 0 0 2 0 0 cm /S sh", {2, 4, 6, 8}},
        {"text without a height", "/T 10 Tf 1 0 0 1 5 5 Tm (aa) Tj", {5, 1.5, 15, 14.5}},
        {"text whose spacing leads back", "/T 10 Tf -7 Tc 1 0 0 1 5 5 Tm (aa) Tj", {1, 1.5, 10, 14.5}},
    };
    // clang-format on
    for (const auto& c : cases) {
        const auto doc =
            MakeDoc(OnePage(c.content,
                            "/XObject << /A 5 0 R >> /Font << /T 6 0 R >> /Shading << /S << /ShadingType 1 "
                            "/Matrix [1 0 0 1 50 50] /BBox [1 2 3 4] /ColorSpace /DeviceGray >> >>",
                            {Stream("/Subtype /Form /BBox [0 0 10 10] /Matrix [1 1 -1 1 0 0]", ""),
                             "/Subtype /Type1 /BaseFont /Flat /FirstChar 97 /LastChar 97 /Widths [500] "
                             "/FontDescriptor << /Flags 32 /Ascent 0.2 /Descent -0.2 >>"}));
        ElementReader reader;
        reader.Begin(doc->GetPage(1));
        CommonRect box(1, 1, 1, 1);
        EXPECT_EQ(reader.Next()->GetBBox(box), c.expected != CommonRect()) << c.what;
        EXPECT_TRUE(box.ApproxEqual(c.expected))
            << c.what << ": " << box.x1 << ' ' << box.y1 << ' ' << box.x2 << ' ' << box.y2;
    }
}

}  // namespace
}  // namespace vnx::PDF
