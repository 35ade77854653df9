#include "PDF/Annots/RubberStamp.h"
#include "Support/Annotated.h"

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
        {"/Name /MySeal /AP <</N 6 0 R>>",      "",             "{picture}"},
        {"/AP <</N 6 0 R>>",                    "",             "{picture}"},
  // clang-format on
    };
    for (const auto& c : cases) {
        const Annotated made("/Subtype /Stamp /Rect [0 0 120 40] "s + c.entries, {Stream("", "picture")}, c.page);
        EXPECT_THAT(Refreshed(made.annot), HasSubstr(c.drawn)) << c.entries;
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
