#include <gtest/gtest.h>

#include "PDF/Annots/ScratchAppearances.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF::Annots {
namespace {

using vnx::Test::MakeDoc, vnx::Test::OnePage;

TEST(ScratchAppearances, AreMadeOnceForEachAnnotation) {
    const std::string square = "/Type /Annot /Subtype /Square /Rect [10 10 20 20]";
    const auto doc = MakeDoc(OnePage("", "", {square, square}, "/Annots [5 0 R 5 0 R 6 0 R]"));
    ScratchAppearances appearances;
    const Page page = doc->GetPage(1);
    const auto get = [&](size_t index) { return appearances.FindOrCreate(Annot(page.GetAnnot(index)), page).stream; };
    ASSERT_TRUE(get(0));
    EXPECT_EQ(get(0), get(1));
    EXPECT_NE(get(0), get(2));
}

}  // namespace
}  // namespace vnx::PDF::Annots
