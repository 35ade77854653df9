#include "PDF/Annots/Caret.h"
#include "Support/Annotated.h"

namespace vnx::PDF::Annots {
namespace {

using namespace Test;
using namespace std::string_literals;

TEST(Caret, TakesTheRoomItNeedsOnce) {
    const struct {
        const char *entries, *start, *rect_and_padding;
    } cases[] = {
  // clang-format off
        {"/Rect [100 100 110 120] /RD [3 3 3 3]",   "100.5 100.5 m",    "[100 100 110 120][0.5 0.5 0.5 0.5]"},
        {"/Rect [100 100 101 120]",                 "98.5 98.5 m",      "[98 98 103 122][0.5 0.5 0.5 0.5]"},
        {"/Rect [100 100 110 120] /Sy /P",          "119 85 m",         "[100 85 120 120][0.5 15.5 10.5 0.5]"},
  // clang-format on
    };
    for (const auto& c : cases) {
        const Annotated<Caret> made("/Subtype /Caret "s + c.entries);
        for (int time = 0; time < 2; ++time) {
            EXPECT_THAT(Refreshed(made.annot), HasSubstr(c.start)) << c.entries;
            EXPECT_EQ(made.Entry("Rect") + made.Entry("RD"), c.rect_and_padding) << c.entries;
        }
    }
    EXPECT_STREQ(Annotated<Caret>("").annot.GetSymbol(), "None");
}

}  // namespace
}  // namespace vnx::PDF::Annots
