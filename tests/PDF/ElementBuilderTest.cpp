#include <gtest/gtest.h>

#include <cmath>

#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "PDF/Writer/Arcs.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

void ExpectNear(Point point, double x, double y) {
    EXPECT_NEAR(point.x, x, 1e-4);
    EXPECT_NEAR(point.y, y, 1e-4);
}

TEST(ElementBuilder, ArcsComeInQuarters) {
    const std::pair<double, size_t> points_by_extent[] = {
        {0,    0 },
        {90.5, 4 },
        {95,   7 },
        {-270, 10},
        {999,  13}
    };
    for (const auto& [extent, count] : points_by_extent)
        EXPECT_EQ(ArcToBezierPoints(0, 0, 9, 9, 45, extent).count, count) << extent;
    const BezierArc ellipse = ArcToBezierPoints(-10, -5, 20, 10, 0, 360);
    ExpectNear(ellipse.points[1], 10, 2.76142);
    ExpectNear(ellipse.points[2], 5.52285, 5);
    ExpectNear(ellipse.points[3], 0, 5);
}

TEST(ElementBuilder, ArcsBetweenPointsFollowTheirFlags) {
    const Point from{10, 0}, to{0, 10};
    ExpectNear(SvgArcToBezier(from, 10, 10, 0, false, true, to).points[1], 10, 5.52285);
    ExpectNear(SvgArcToBezier(from, 10, 10, 0, false, false, to).points[1], 4.47715, 0);
    ExpectNear(SvgArcToBezier(from, 10, 10, 0, true, true, to).points[3], 20, 10);
    ExpectNear(SvgArcToBezier(from, 10, 10, 0, true, false, to).points[3], 0, -10);
    ExpectNear(SvgArcToBezier({0, 0}, 2, 1, M_PI / 2, false, true, {0, 20}).points[3], 5, 10);  // radii grow
    EXPECT_EQ(SvgArcToBezier(from, 0, 10, 0, true, true, to).count, 1u);
    EXPECT_EQ(SvgArcToBezier(from, 10, 10, 0, true, true, from).count, 0u);
}

TEST(ElementBuilder, StateCarriesOverUntilItsGroupEnds) {
    PDFDoc doc;
    ElementBuilder builder;
    EXPECT_EQ(builder.CreateGroupEnd()->GetType(), Element::e_null);
    EXPECT_EQ(builder.CreateTextRun("no font")->GetType(), Element::e_null);

    builder.CreateGroupBegin();
    builder.CreateTextBegin(Font::Create(doc.GetSDFDoc(), Font::e_courier), 10)->GetGState()->SetLeading(12);
    builder.CreateTextNewLine();
    builder.CreateTextRun("ab");
    const Element* run = builder.CreateUnicodeTextRun(u"A");
    ExpectNear(run->GetTextStartPoint(), 12, -12);
    EXPECT_EQ(AsText(run->GetTextData()), "\0A"s);
    EXPECT_FALSE(builder.CreateGroupEnd()->GetGState()->GetFont());
}

void ShowFirstPage(const PDFDoc& source, PDFDoc& target) {
    target.PagePushBack(target.PageCreate({0, 0, 100, 100}));
    ElementBuilder builder;
    ElementWriter writer;
    writer.Begin(target.GetPage(1));
    writer.WritePlacedElement(builder.CreateForm(source.GetPage(1), target));
    writer.End();
}

TEST(ElementBuilder, AFormOfAPageLooksLikeThePage) {
    const TempFolder folder;
    const auto source = MakeDoc(OnePage(
        "10 10 50 20 re f q 9 0 0 9 0 0 cm % open", "",
        {"/Subtype /Stamp /Rect [60 60 80 90] /AP <</N 6 0 R>>",
         Stream("/Subtype /Form /BBox [5 5 7 8]", "0.5 g 5 5 2 3 re f"),
         "/Subtype /Stamp /Rect [10 60 30 90] /AP <</N 8 0 R>>", Stream("/BBox [5 5 7 8]", "0.3 g 5 5 2 3 re f")},
        "/Rotate 270 /Annots [5 0 R null 7 0 R]"));
    PDFDoc target;
    ShowFirstPage(*source, target);
    EXPECT_EQ(target.GetPageCount(), 1);
    const std::string expected = PeerPixels(SaveIn(folder, *source));
    EXPECT_TRUE(PeerPixels(SaveIn(folder, target)) == expected);
    EXPECT_FAILS(ElementBuilder().CreateForm(Page()), "Corrupt page");
}

TEST(ElementBuilder, AFormOfAPageLeavesOutWhatNobodySees) {
    const struct {
        const char *what, *flags;
        bool is_drawn;
    } cases[] = {
        {"hidden",                   "2",  false},
        {"hidden, yet printed",      "6",  false},
        {"neither seen nor printed", "32", false},
        {"only printed",             "36", true },
        {"only on the screen",       "0",  true },
    };
    for (const auto& c : cases) {
        const auto doc =
            MakeDoc(OnePage("", "", {Stream("/Subtype /Form /BBox [0 0 9 9]", "0 0 9 9 re f")},
                            "/Annots [<</Subtype /Widget /Rect [9 9 50 50] /AP <</N 5 0 R>> /F "s + c.flags + ">>]"));
        ElementBuilder builder;
        const SDF::Obj* const form = builder.CreateForm(doc->GetPage(1))->GetXObject();
        EXPECT_EQ(ContentOf(form).find("Do") != std::string::npos, c.is_drawn) << c.what;
    }
}

TEST(ElementBuilder, AFormOfAPageKeepsItsCommentsInTheirLayers) {
    const TempFolder folder;
    std::vector<std::string> objects = OnePage("", "",
                                               {"/Subtype /Stamp /Rect [9 9 50 50] /OC 7 0 R /AP <</N 6 0 R>>",
                                                Stream("/Subtype /Form /BBox [0 0 9 9]", "0 0 9 9 re f"), "/Type /OCG"},
                                               "/Annots [5 0 R]");
    for (const std::string state : {"ON", "OFF"}) {
        std::vector<std::string> layered = objects;
        layered[0] += "/OCProperties <</OCGs [7 0 R] /D <</" + state + " [7 0 R]>>>>";
        const auto source = MakeDoc(layered);
        PDFDoc target;
        ShowFirstPage(*source, target);
        EXPECT_TRUE(PeerPixels(SaveIn(folder, target)) == PeerPixels(SaveIn(folder, *source))) << state;
    }
}

}  // namespace
}  // namespace vnx::PDF
