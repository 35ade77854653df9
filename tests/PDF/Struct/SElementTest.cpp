#include <gtest/gtest.h>

#include "PDF/Struct/ContentItem.h"
#include "PDF/Struct/SElement.h"
#include "PDF/Struct/STree.h"
#include "SDF/NumberTree.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"

namespace vnx::PDF::Struct {
namespace {

using namespace std::string_literals;
using namespace Test;

TEST(SElement, ContentItemsCanBeTracedBothWays) {
    const auto doc = MakeNumberedPages("p", 2);
    SDF::SDFDoc& objects = doc->GetSDFDoc();
    SDF::Obj *first = doc->GetPage(1).GetSDFObj(), *second = doc->GetPage(2).GetSDFObj();
    SElement section = SElement::Create(objects, "Sect"), paragraph = SElement::Create(objects, "P");
    EXPECT_FAILS(section.CreateContentItem(objects, first), "no structure tree");

    STree tree = STree::Create(objects);
    EXPECT_TRUE(doc->IsTagged());
    tree.Insert(section, 0);
    EXPECT_EQ(section.CreateContentItem(objects, first), 0);
    section.Insert(paragraph, -1);
    EXPECT_EQ(paragraph.CreateContentItem(objects, first), 1);
    EXPECT_EQ(paragraph.CreateContentItem(objects, second, 9), 0);

    const SElement found = doc->GetStructTree().GetKid(0).GetAsStructElem(1);
    EXPECT_STREQ(found.GetType(), "P");
    EXPECT_EQ(found.GetAsContentItem(0).GetPage(), first);
    EXPECT_EQ(found.GetAsContentItem(1).GetPage(), second);
    EXPECT_EQ(found.GetAsContentItem(1).GetType(), ContentItem::e_MCR);
    EXPECT_FAILS(found.GetAsContentItem(2), "Failed to get the content item");
    const SDF::NumberTree parents(tree.GetSDFObj()->FindObj("ParentTree"));
    EXPECT_EQ(parents.GetValue(first->FindInt("StructParents"))->GetAt(1), paragraph.GetSDFObj());
}

TEST(SElement, ASingleKidStaysAKid) {
    const auto doc = MakeDoc(OnePage("", "", {"/S /P /K 7 /P 6 0 R", "/P 5 0 R"}));
    SElement element(doc->GetSDFDoc().GetObj(5));
    EXPECT_EQ(element.GetAsContentItem(0).GetMCID(), 7);
    EXPECT_EQ(element.GetAsContentItem(0).GetPage(), nullptr);
    element.Insert(SElement(doc->GetSDFDoc().GetObj(6)), 0);
    EXPECT_EQ(Syntax(element.GetSDFObj()->FindObj("K")), "[6 0 R 7]");
}

}  // namespace
}  // namespace vnx::PDF::Struct
