#include <gtest/gtest.h>

#include "SDF/Indirect.h"
#include "SDF/Parser/FileParts.h"
#include "Support/MakeDoc.h"
#include "Support/Run.h"

namespace vnx::PDF {
namespace {

using namespace Test;

const std::string catalog = Object(1, "<</Type/Catalog/Pages 2 0 R>>");
const std::string root = Object(2, "<</Type/Pages/Count 4/Kids[3 0 R 4 0 R]>>");
const std::string nodes[] = {Object(3, "<</Type/Pages/Count 2/Kids[5 0 R 6 0 R]/Parent 2 0 R>>"),
                             Object(4, "<</Type/Pages/Count 2/Kids[7 0 R 8 0 R]/Parent 2 0 R>>")};
const std::string below_3 = "<</Type/Page/Parent 3 0 R/MediaBox[0 0 9 9]/Resources<<>>>>";
const std::string below_4 = "<</Type/Page/Parent 4 0 R/MediaBox[0 0 9 9]/Resources<<>>>>";
const std::string pages = Object(5, below_3) + Object(6, below_3) + Object(7, below_4) + Object(8, below_4);
const std::string packed_pages = Object(9, ObjStream({
                                               {5, below_3},
                                               {6, below_3},
                                               {7, below_4},
                                               {8, below_4}
}));

std::string ListPages(PDFDoc& doc) {
    std::string numbers;
    for (PageIterator page = doc.PageBegin(); page != doc.PageEnd(); ++page)
        numbers += std::to_string(page->GetSDFObj()->GetIndirect()->GetObjNum());
    return numbers;
}

TEST(PageTreeRepair, PutsPagesBackWhoseNodesAreLost) {
    // clang-format off
    const struct {
        const char* what;
        std::string file, expected;
    } cases[] = {
        {"nothing is lost", catalog + root + nodes[0] + nodes[1] + pages, "5678"},
        {"the root", catalog + nodes[0] + nodes[1] + pages, "5678"},
        {"the catalog", root + nodes[0] + nodes[1] + pages, "5678"},
        {"an inner node", catalog + root + nodes[1] + pages, "5678"},
        {"all inner nodes", catalog + root + pages, "5678"},
        {"an inner node, packed pages", catalog + root + nodes[1] + packed_pages, "5678"},
        {"all but the pages", pages, "5678"},
        {"all but packed pages", packed_pages, "5678"},
        {"a linearized file's root", Object(12, "<</Linearized 1/O 8>>") + catalog + pages, "8567"},
        {"not a page that was removed", catalog + pages + Object(10, "<</Type/Page/Contents 11 0 R>>"), "5678"},
    };
    // clang-format on
    const TempFolder folder;
    for (const auto& c : cases) {
        PDFDoc doc(AsBytes("%PDF-1.5\n" + c.file));
        EXPECT_EQ(ListPages(doc), c.expected) << c.what;
        EXPECT_EQ(RunProgram({"qpdf", "--check", SaveIn(folder, doc)}).status, 0) << c.what;
    }
}

TEST(PageTreeRepair, LooksFurtherWhereTheRootLiesInDamagedData) {
    const std::string members = "<</Type/Catalog/Pages 2 0 R>> <</Type/Pages/Count 1/Kids[3 0 R]>> ";
    const std::string list = "1 0 2 30 3 66 ", size(1, static_cast<char>(list.size() + members.size()));
    const std::string cut_short = "\x78\x01" + std::string(1, 0) + size + std::string(1, 0) +
                                  static_cast<char>(~size[0]) + '\xFF' + list + members;
    const std::string entries = "/Type/ObjStm/Filter/FlateDecode/N 3/First " + std::to_string(list.size());
    const std::string file = "%PDF-1.5\n" + Object(5, Stream(entries, cut_short)) + Object(6, below_3);
    const std::string rows =
        Row(0, 0) + Row(2, 5) + Row(2, 5) + Row(2, 5) + Row(0, 0) + Row(1, 9) + Row(1, file.find("6 0 obj"));
    PDFDoc doc(AsBytes(WithSection(file, XRefStream("/Root 1 0 R/W[1 2 0]/Size 7", rows))));
    EXPECT_EQ(ListPages(doc), "6");
}

}  // namespace
}  // namespace vnx::PDF
