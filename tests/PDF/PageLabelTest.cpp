#include <gtest/gtest.h>

#include "PDF/PageLabel.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/Run.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

TEST(PageLabel, SpellsItsNumbers) {
    const struct {
        const char* entries;
        int page;
        const char* expected;
    } cases[] = {
        {"/S /r",                4,  "iv"        },
        {"/S /R /St 1990",       1,  "MCMXC"     },
        {"/S /A",                26, "Z"         },
        {"/S /a",                53, "aaa"       },
        {"/S /D /P (A-) /St 2",  1,  "A-2"       },
        {"/P (Cover)",           3,  "Cover"     },
        {"/S /R /St -4",         1,  ""          },
        {"/S /A /St 2147483647", 2,  "2147483648"},
    };
    for (const auto& c : cases) {
        const auto doc = MakeDoc(OnePage("", "", {c.entries}));
        EXPECT_EQ(PageLabel(doc->GetSDFDoc().GetObj(5), 1).GetLabelTitle(c.page), c.expected) << c.entries;
    }
}

TEST(PageLabel, RangesBeginAndEnd) {
    const TempFolder folder;
    const auto doc = MakeNumberedPages("p", 9);
    for (const int page : {0, 11})
        EXPECT_FAILS(doc->SetPageLabel(page, PageLabel::Create(doc->GetSDFDoc(), PageLabel::e_decimal)), "no page");
    doc->SetPageLabel(5, PageLabel::Create(doc->GetSDFDoc(), PageLabel::e_roman_lowercase, "App ", 3));
    EXPECT_EQ(doc->GetPageLabel(4).GetLabelTitle(4), "4");
    EXPECT_EQ(doc->GetPageLabel(4).GetLastPageNum(), 4);
    EXPECT_EQ(doc->GetPageLabel(6).GetLabelTitle(6), "App iv");
    EXPECT_EQ(doc->GetPageLabel(6).GetLastPageNum(), 9);
    const std::string json = RunProgram({"qpdf", "--json", "--json-key=pagelabels", SaveIn(folder, *doc)}).output;
    for (const char* expected : {R"("index": 4)", R"("/S": "/r")", R"("/St": 3)"})
        EXPECT_NE(json.find(expected), std::string::npos) << json;

    doc->SetPageLabel(8, PageLabel::Create(doc->GetSDFDoc(), PageLabel::e_decimal));
    doc->RemovePageLabel(9);
    EXPECT_EQ(doc->GetPageLabel(9).GetLabelTitle(9), "App vii");
    doc->RemovePageLabel(2);
    EXPECT_FALSE(doc->GetPageLabel(2).IsValid());
    doc->RemovePageLabel(7);
    EXPECT_EQ(doc->GetRoot()->FindObj("PageLabels"), nullptr);
}

}  // namespace
}  // namespace vnx::PDF
