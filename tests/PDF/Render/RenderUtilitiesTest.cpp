#include <gtest/gtest.h>

#include "PDF/Render/GraphicsStateVisitor.h"
#include "PDF/Render/RenderUtilities.h"
#include "Support/MakeDoc.h"
#include "Support/Repeated.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(GraphicsStateVisitor, FindsBlendModesOfThePageOnly) {
    const std::string many = "/Many [" + Repeated("<<>>", 1001);
    // clang-format off
    const struct {
        std::string resources;
        bool expected;
    } cases[] = {
        {"/ExtGState << /G << /BM /Normal >> >> /Circle 3 0 R", false},
        {"/ExtGState << /G << /BM [/Normal] >> >>", true},
        {"/XObject << /X 5 0 R >>", true},
        {"/Note 6 0 R", false},
        {many + ']', true},
    };
    // clang-format on
    for (const auto& c : cases) {
        const auto doc = MakeDoc(
            OnePage("", c.resources,
                    {Stream("/Resources << /ExtGState << /G << /BM /Multiply >> >> >>", ""), "/Type /Annot /AP 5 0 R"},
                    "/Annots [<< /AP 5 0 R >>]"));
        GraphicsStateVisitor visitor;
        visitor.Visit(doc->GetPage(1).GetResourceDict());
        EXPECT_EQ(visitor.MayUseBlending(), c.expected) << c.resources.substr(0, 50);
    }
}

TEST(RenderUtilities, LetsTheDeviceSpacesDecideOnTheBlendingModel) {
    const auto model = [](const std::string& space, bool overprint) {
        return GetPageBlendingModel(
            MakeDoc(OnePage("", "", {}, "/Group << /CS /" + space + " >>"))->GetPage(1).GetSDFObj(), overprint);
    };
    EXPECT_EQ(model("DeviceRGB", true), 4);
    EXPECT_EQ(model("DeviceCMYK", false), 5);
    EXPECT_EQ(model("DeviceGray", true), 5);
    EXPECT_EQ(model("DeviceGray", false), 4);
}

TEST(RenderUtilities, CutsMarginsIntoBandsThatMeet) {
    const PixelMargins margins{2, 3, 4.9, 0};
    const CommonRect page(0, 0, 9.25, 99);
    EXPECT_EQ(GetPostProcessRects(
                  {
                      2, 0, 0, 2, 0, 0
    },
                  20, 10, &page, &margins, nullptr),
              (std::vector<PixelRect>{{0, 0, 2, 10}, {16, 0, 3, 10}, {2, 0, 14, 3}}));
}

}  // namespace
}  // namespace vnx::PDF
