#include <gtest/gtest.h>

#include "PDF/Content/DAParser.h"
#include "PDF/Content/Describe.h"
#include "SDF/Str.h"
#include "Support/Expect.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(DAParser, SkipsWhatItCannotApply) {
    // clang-format off
    const struct {
        const char *appearance, *font_name;
        bool has_font;
        ColorPt fill;
    } cases[] = {
        {"/F 12 Tf 0 0 1 rg", "F", true, {0, 0, 1}},
        {"/Helv 12 Tf 0.5 g", "Helv", false, {0.5}},
        {"/F Tf 1 sc 1 2 sc", "", false, {1}},
        {"BT /Foo cs /x g 1 1 g ET 0 0 0 1 khaki", "", false, {0, 0, 0, 1}},
        {"0.5 g [1 2", "", false, {0.5}},
    };
    // clang-format on
    const auto doc = MakeDoc(OnePage("", courier));
    for (const auto& c : cases) {
        ElementBuilderImpl element;
        DAParser parser;
        parser.Parse(element, SDF::Str(c.appearance), nullptr, doc->GetPage(1).GetResourceDict());
        EXPECT_EQ(parser.m_font_name, c.font_name) << c.appearance;
        EXPECT_EQ(parser.m_font_size, *c.font_name ? 12 : 0) << c.appearance;
        EXPECT_EQ(element.State().GetFont().IsValid(), c.has_font) << c.appearance;
        EXPECT_EQ(element.State().GetFillColor(), c.fill) << c.appearance;
    }
    ElementBuilderImpl element;
    EXPECT_FAILS(DAParser().Parse(element, SDF::Str("0 g )")), "')' is not matched");
}

}  // namespace
}  // namespace vnx::PDF
