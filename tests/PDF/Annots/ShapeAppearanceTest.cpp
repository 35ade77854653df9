#include "Support/Annotated.h"

namespace vnx::PDF::Annots {
namespace {

using namespace Test;
using namespace std::string_literals;

TEST(ShapeAppearance, LiesWithinTheRectangle) {
    const struct {
        const char *entries, *drawn, *rect;
    } cases[] = {
  // clang-format off
        {"/Square /C [0]",                          "0.5 0.5 99 49 re h S",     "[0 0 100 50]"},
        {"/Square /C [0] /RD [5 5 5 5]",            "5 5 90 40 re h S",         "[0 0 100 50]"},
        {"/Square /C [0] /Rect [0 0 0.8 9]",        "0 0 0.8 9 re h S",         "[-0.5 -0.5 1.3 9.5]"},
        {"/Square /IC [0 0 1]",                     "re h f*",                  "[0 0 100 50]"},
        {"/Square /IC [0 0 1] /C [0]",              "re h B*",                  "[0 0 100 50]"},
        {"/Square",                                 "re h n",                   "[0 0 100 50]"},
        {"/Square /C [0] /BS <</S /D /D [3 1]>>",   "[3 1 ] 0 d",               "[0 0 100 50]"},
        {"/Circle /C [0] /Border [0 0 10]",         "95 25 m",                  "[0 0 100 50]"},
  // clang-format on
    };
    for (const auto& c : cases) {
        const Annotated made("/Rect [0 0 100 50] /Subtype "s + c.entries);
        EXPECT_THAT(Refreshed(made.annot), HasSubstr(c.drawn)) << c.entries;
        EXPECT_EQ(made.Entry("Rect"), c.rect) << c.entries;
    }
}

TEST(ShapeAppearance, GrowsOnlyOnce) {
    for (const char* const rect : {"[10 50 90 50]", "[10 0.3 90 0.3]", "[10 14000.1 90 14000.1]", "[10 50 90 50.5]"}) {
        const Annotated made("/Subtype /Square /C [0] /Border [0 0 2] /Rect "s + rect);
        Refreshed(made.annot);
        const std::string first = made.Entry("Rect");
        Refreshed(made.annot);
        EXPECT_EQ(made.Entry("Rect"), first);
    }
}

TEST(AppearanceWriter, LeavesTheLooksOfOthersAlone) {
    const std::string mirrored = Stream("/Subtype /Form /BBox [0 0 1 1] /Matrix [-1 0 0 1 0 0]", "old");
    const Annotated<> shared("/Subtype /Square /C [0] /Rect [0 0 9 9] /AP 7 0 R",
                             {"/Subtype /Square /AP 7 0 R", "/N 8 0 R", mirrored}, "/Annots [5 0 R 6 0 R]");
    EXPECT_THAT(Refreshed(shared.annot), AllOf(HasSubstr("re"), Not(HasSubstr("Matrix"))));
    EXPECT_THAT(Describe(*Annot(shared.doc->GetSDFDoc().GetObj(6)).GetAppearance()), HasSubstr("old"));

    const Annotated<> own("/Subtype /Square /C [0] /Rect [0 0 9 9] /AP <</N 6 0 R>>", {mirrored});
    EXPECT_THAT(Refreshed(own.annot), Not(HasSubstr("Matrix")));
    EXPECT_EQ(own.annot.GetAppearance()->GetObjNum(), 6u);
}

}  // namespace
}  // namespace vnx::PDF::Annots
