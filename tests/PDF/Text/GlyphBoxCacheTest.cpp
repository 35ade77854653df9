#include <gtest/gtest.h>

#include "PDF/Content/Describe.h"
#include "PDF/ElementReader.h"
#include "PDF/Text/GlyphBoxCache.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

/// All zeros when the page's first element has no ink.
CommonRect GetFirstBox(const std::vector<std::string>& objects) {
    const auto doc = MakeDoc(objects);
    ElementReader reader;
    reader.Begin(doc->GetPage(1));
    CommonRect box;
    GlyphBoxCache().GetTextElementBBox(*reader.Next(), box);
    return box;
}

TEST(GlyphBoxCache, MeasuresWhatAType3GlyphPaints) {
    // clang-format off
    const struct {
        const char *what, *procedure;
        CommonRect expected;
    } cases[] = {
        {"a fill", "0 0 500 700 re f", {0, 0, 500, 700}},
        {"only a clip", "0 0 100 100 re W n", {}},
        {"a filled clip", "0 0 100 100 re W f 0 0 500 700 re f", {0, 0, 100, 100}},
        {"a restored clip", "q 0 0 100 100 re W f Q 0 0 500 700 re f", {0, 0, 500, 700}},
        {"a form that draws itself", "/X Do", {0, 0, 10, 10}},
        {"itself", "1 1 2 2 re f /T 1 Tf (a) Tj", {1, 1, 3, 3}},
    };
    // clang-format on
    for (const auto& c : cases) {
        const CommonRect box = GetFirstBox(OnePage(
            "/T 1 Tf (a) Tj", "/Font << /T 5 0 R >>",
            {"/Subtype /Type3 /FontMatrix [1 0 0 1 0 0] /FontBBox [0 0 0 0] /FirstChar 97 /LastChar 97 /Widths [1] "
             "/Encoding << /Differences [97 /a] >> /CharProcs << /a 6 0 R >> /Resources << /Font << /T 5 0 R >> "
             "/XObject << /X 7 0 R >> >>",
             Stream("", c.procedure), Stream("/Subtype /Form /BBox [0 0 10 10]", "0 0 50 50 re f /X Do")}));
        EXPECT_EQ(box, c.expected) << c.what;
    }
}

TEST(GlyphBoxCache, HugsTheInkAndItsStroke) {
    EXPECT_EQ(GetFirstBox(OnePage("/F 100 Tf (  ) Tj", courier)), CommonRect());
    CommonRect box = GetFirstBox(OnePage("/F 100 Tf ( H ) Tj", courier));
    EXPECT_TRUE(CommonRect(60, 0, 120, 60).ContainsRect(box) && box.Height() > 50);
    box.Inflate(1);
    EXPECT_EQ(GetFirstBox(OnePage("/F 100 Tf 2 Tr 2 w ( H ) Tj", courier)), box);
}

TEST(GlyphBoxCache, CollectsThePagesGlyphsThroughItsForms) {
    const auto doc = MakeDoc(OnePage("/F 9 Tf /X Do /X Do (c c) Tj", courier + "/XObject << /X 5 0 R >>",
                                     {Stream("/Subtype /Form", "(ab) Tj")}));
    GlyphBoxCache cache;
    cache.CollectPageGlyphBoxes(doc->GetPage(1));
    EXPECT_EQ(cache.GetBoxCount(Font(doc->GetPage(1).GetResourceDict()->FindObj("Font")->FindObj("F"))), 3u);
}

}  // namespace
}  // namespace vnx::PDF
