#include <gtest/gtest.h>

#include "PDF/Content/Describe.h"
#include "PDF/Content/ElementReaderImpl.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(ContentInterpreter, EntersAGlyphInItsOwnSpaceButNotTwice) {
    const auto doc = MakeDoc(OnePage("", "", {"/Subtype /Type3", Stream("", "750 0 d0 2 0 0 2 0 0 cm n q")}));
    ElementReaderImpl reader;
    reader.Type3FontBegin_4SVG(doc->GetSDFDoc().GetObj(6), doc->GetSDFDoc().GetObj(5));
    EXPECT_EQ(reader.Next()->GetCTM().m_a, 2);
    EXPECT_EQ(reader.GetGlyphWidth().x, 750);

    reader.Type3FontBegin_4SVG(doc->GetSDFDoc().GetObj(6), doc->GetSDFDoc().GetObj(5));
    EXPECT_EQ(reader.Next(), nullptr);
    EXPECT_FALSE(reader.End());
    EXPECT_EQ(DescribeLevel(reader), "q");
    EXPECT_TRUE(reader.End());
}

}  // namespace
}  // namespace vnx::PDF
