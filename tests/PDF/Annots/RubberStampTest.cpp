#include "PDF/Annots/RubberStamp.h"
#include "Support/Annotated.h"
#include "Support/DrawingChecks.h"

namespace vnx::PDF::Annots {
namespace {

using namespace Test;
using namespace std::string_literals;

TEST(RubberStamp, SpellsItsNameOrKeepsItsPicture) {
    const struct {
        const char *entries, *page, *drawn;
    } cases[] = {
  // clang-format off
        {"",                                    "",             "(DRAFT)"},
        {"/Name /NotForPublicRelease",          "",             "(NOT FOR PUBLIC RELEASE)"},
        {"/Name /Sold",                         "",             "0 0 1 scn"},
        {"/Name /MySeal",                       "",             "0.15 0.5 0 scn"},
        {"/Name /Gesch#C3#A4ft",                "",             "(Gesch\\344ft)"},
        {"/Name /#D0#A3",                       "",             "(\\004#)"},
        {"/Name /Final",                        "/Rotate 90",   "0 1 -1 0 "},
        {"/Name /Final /AP <</N 6 0 R>>",       "",             "(FINAL)"},
        {"/Name /MySeal /AP <</N 6 0 R>>",      "",             "{0 0 9 9 re f}"},
        {"/AP <</N 6 0 R>>",                    "",             "{0 0 9 9 re f}"},
        {"/CA 0.5 /AP <</N <</On 6 0 R>>>>",    "",             "{0 0 9 9 re f}"},
  // clang-format on
    };
    for (const auto& c : cases) {
        const Annotated made("/Subtype /Stamp /Rect [0 0 120 40] "s + c.entries, {Stream("", "0 0 9 9 re f")}, c.page);
        EXPECT_THAT(Refreshed(made.annot), HasSubstr(c.drawn)) << c.entries;
    }
}

TEST(RubberStamp, ShowsItsPictureAtItsOpacityAndLeavesThoseOfOthers) {
    const std::string half = "/Resources <</ExtGState <</H <</ca 0.5 /CA 0.5>>>>>>";
    const std::string in_form = "/Resources <</XObject <</F 9 0 R>>>>";
    const struct {
        std::string entries, content;
        int before;
    } pictures[] = {
        {"/BBox [0 0 9 9]",                        "0 0 9 9 re f 0 0 9 9 re f", 0},
        {"/BBox [0 0 9 1] /Matrix [0 1 -1 0 5 5]", "0 0 9 1 re f",              0},
        {"/BBox [0 0 9 9] " + half,                "q /H gs 0 0 9 9 re f Q",    5},
        {"/BBox [0 0 9 9] " + in_form,             "/F Do",                     5},
    };
    const TempFolder folder;
    for (const auto& [entries, content, before] : pictures) {
        const std::string stamp = "/Subtype /Stamp /Name /Mine /AP 7 0 R /Rect ";
        const auto doc = MakeDoc(OnePage("", "",
                                         {"<<" + stamp + "[0 0 50 100]>>", "<<" + stamp + "[50 0 100 100]>>",
                                          "<</N 8 0 R>>", Stream("/Subtype /Form " + entries, content),
                                          Stream("/Subtype /Form /BBox [0 0 9 9] " + half, "/H gs 0 0 9 9 re f")},
                                         "/Annots [5 0 R 6 0 R]"));
        RubberStamp changed(doc->GetSDFDoc().GetObj(5));
        changed.RefreshAppearance();
        ExpectShades(content, SaveIn(folder, *doc),
                     {
                         {25, 50, before},
                         {75, 50, before}
        });
        for (const double opacity : {0.5, 0.5, 1.0, 0.0, 0.8}) {
            changed.SetOpacity(opacity);
            changed.RefreshAppearance();
            const int brightness = std::max(static_cast<int>(std::lround(10 * (1 - opacity))), before);
            ExpectShades(content, SaveIn(folder, *doc),
                         {
                             {25, 50, brightness},
                             {75, 50, before    }
            });
        }
    }
}

TEST(RubberStamp, GrowsToALegibleSize) {
    SDF::SDFDoc doc;
    RubberStamp stamp = RubberStamp::Create(doc, {100, 100, 110, 105}, RubberStamp::e_Approved);
    stamp.RefreshAppearance();
    EXPECT_EQ(stamp.GetRect(), CommonRect(100, 100, 140, 115));
    stamp.SetIcon(static_cast<RubberStamp::Icon>(20));
    EXPECT_STREQ(stamp.GetIconName(), "Unknown");
}

}  // namespace
}  // namespace vnx::PDF::Annots
