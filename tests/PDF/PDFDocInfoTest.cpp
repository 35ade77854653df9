#include <gtest/gtest.h>

#include "PDF/PDFDocInfo.h"
#include "Support/DocChecks.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(PDFDocInfo, ReadingCreatesNothingAndSettingChangesOneEntry) {
    const auto bare = MakeDoc(OnePage(""));
    EXPECT_EQ(bare->GetDocInfo().GetTitle(), UString());
    EXPECT_EQ(bare->GetDocInfo().GetModDate().year, 0);
    EXPECT_FALSE(bare->IsModified());
    bare->GetDocInfo().SetModDate(Date(2020, 1, 2, 3, 4, 5));
    EXPECT_EQ(Syntax(bare->GetTrailer()->FindObj("Info")), "<</ModDate (D:20200102030405Z)>>");
    bare->GetDocInfo().SetModDate(bare->GetDocInfo().GetCreationDate());
    EXPECT_EQ(Syntax(bare->GetTrailer()->FindObj("Info")), "<</ModDate ()>>") << "there is none to copy";

    const auto shared =
        MakeDoc(OnePage("", "", {"/Title 6 0 R /Author 6 0 R /Subject /Name", "(both)"}), "/Info 5 0 R");
    shared->GetDocInfo().SetTitle("new");
    shared->GetDocInfo().SetSubject("text");
    EXPECT_EQ(Syntax(shared->GetTrailer()->FindObj("Info")), "<</Author 6 0 R /Subject (text) /Title (new)>>");
}

}  // namespace
}  // namespace vnx::PDF
