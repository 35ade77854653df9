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

}  // namespace
}  // namespace vnx::PDF::Annots
