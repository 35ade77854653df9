#include <gtest/gtest.h>

#include "Common/Limits.h"
#include "PDF/Bookmark.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/Run.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

/// Such as "a(b c) d".
std::string Titles(Bookmark item) {
    std::string titles;
    for (; item.IsValid(); item = item.GetNext()) {
        titles += (titles.empty() ? "" : " ") + item.GetTitle().ConvertToUtf8();
        if (item.HasChildren())
            titles += '(' + Titles(item.GetFirstChild()) + ')';
    }
    return titles;
}

std::unique_ptr<PDFDoc> MakeOutline(const std::vector<std::string>& items_from_5) {
    auto objects = OnePage("", "", items_from_5);
    objects[0] += " /Outlines <</First 5 0 R>>";
    return MakeDoc(objects);
}

TEST(Bookmark, BuildsAnOutlineThatOthersRead) {
    const TempFolder folder;
    const auto doc = MakeNumberedPages("p", 2);
    Bookmark top = Bookmark::Create(*doc, "top");
    doc->AddRootBookmark(top);
    Bookmark b = top.AddChild("b");
    b.AddPrev("a");
    b.AddNext("d").AddPrev("c");
    top.AddNext(u"Größe").SetAction(Action::CreateGoto(Destination::CreateFit(doc->GetPage(2))));
    EXPECT_EQ(Titles(doc->GetFirstBookmark()), "top(a b c d) Größe");
    EXPECT_EQ(top.GetParent().GetOpenCount(), 6);
    EXPECT_EQ(top.Find("c").GetIndent(), 2);
    EXPECT_FALSE(top.GetNext().Find("c").IsValid());
    EXPECT_FAILS(top.AddChild(b), "Bookmark is linked to the bookmark tree");

    const std::string outline = RunProgram({"mutool", "show", SaveIn(folder, *doc), "outline"}).output;
    EXPECT_NE(outline.find("\t\t\"d\""), std::string::npos) << outline;
    EXPECT_NE(outline.find("\"Größe\"\t#page=2"), std::string::npos) << outline;
}

TEST(Bookmark, UnlinkingJoinsTheNeighbours) {
    PDFDoc doc;
    Bookmark top = Bookmark::Create(doc, "top");
    doc.AddRootBookmark(top);
    Bookmark a = top.AddChild("a"), b = top.AddChild("b"), c = top.AddChild("c");
    top.SetOpen(false);
    EXPECT_EQ(top.GetOpenCount(), -3);

    b.Unlink();
    EXPECT_EQ(c.GetPrev(), a);
    EXPECT_EQ(top.GetOpenCount(), -2);
    a.Unlink();
    c.AddChild(b);
    EXPECT_EQ(Titles(top), "top(c(b))");
    c.Delete();
    EXPECT_FALSE(top.GetLastChild().IsValid());
    EXPECT_FAILS(c.GetParent(), "isn't below another one");
    EXPECT_FAILS(c.AddNext("d"), "Add it to the outline first");
    EXPECT_FAILS(c.Unlink(), "Add it to the outline first");
    EXPECT_FAILS(Bookmark().GetTitle(), "Invalid Bookmark");
}

TEST(Bookmark, ClosingAndOpeningIsCounted) {
    PDFDoc doc;
    Bookmark top = Bookmark::Create(doc, "top");
    doc.AddRootBookmark(top);
    Bookmark branch = top.AddChild("branch");
    branch.AddChild("a");
    branch.AddChild("b");
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(top.GetOpenCount(), 3);
        EXPECT_EQ(top.GetParent().GetOpenCount(), 4);
        branch.SetOpen(false);
        EXPECT_EQ(top.GetOpenCount(), 1);
        EXPECT_EQ(top.GetParent().GetOpenCount(), 2);
        branch.SetOpen(true);
    }

    top.AddChild("leaf");
    for (const bool is_open : {true, false}) {
        branch.SetOpen(is_open);
        branch.Unlink();
        EXPECT_EQ(top.GetOpenCount(), 1) << is_open;
        EXPECT_EQ(top.GetParent().GetOpenCount(), 2) << is_open;
        top.AddChild(branch);
        EXPECT_EQ(top.GetOpenCount(), is_open ? 4 : 2);
    }
    top.SetOpen(false);
    top.AddChild("hidden");
    EXPECT_EQ(top.GetOpenCount(), -3);
    EXPECT_EQ(top.GetParent().GetOpenCount(), 1);
}

TEST(Bookmark, LoopsAreCut) {
    const struct {
        std::vector<std::string> items;
        const char* expected;
    } cases[] = {
        {{"/Title (a) /Next 6 0 R", "/Title (b) /Next 5 0 R"},                             "a b"   },
        {{"/Title (a) /First 6 0 R", "/Title (b) /First 5 0 R /Parent 6 0 R"},             "a(b)"  },
        {{"/Title (a) /First 7 0 R /Next 6 0 R", "/Title (b) /First 7 0 R", "/Title (c)"}, "a(c) b"},
    };
    for (const auto& c : cases) {
        const auto doc = MakeOutline(c.items);
        EXPECT_FALSE(Bookmark(doc->GetSDFDoc().GetObj(5)).Find("none").IsValid());
        EXPECT_EQ(Titles(doc->GetFirstBookmark()), c.expected);
        EXPECT_EQ(Bookmark(doc->GetSDFDoc().GetObj(6)).GetIndent(), 0);
    }
}

TEST(Bookmark, ALoopMadeLaterIsCutToo) {
    const auto doc = MakeOutline({"/Title (a)"});
    SDF::Obj* item = doc->GetFirstBookmark().GetSDFObj();
    item->Put("Next", item);
    EXPECT_EQ(Titles(doc->GetFirstBookmark()), "a");
}

TEST(Bookmark, ADeepOutlineEndsAndImports) {
    std::vector<std::string> items;
    for (int number = 5; number < 20'000; ++number)
        items.push_back("/Dest [3 0 R /Fit] /First " + std::to_string(number + 1) + " 0 R");
    const auto source = MakeOutline(items);
    PDFDoc target;
    target.InsertPages(1, *source, 1, 1, PDFDoc::e_insert_bookmark);

    int depth = 0;
    for (Bookmark item = target.GetFirstBookmark(); item.IsValid(); item = item.GetFirstChild())
        ++depth;
    EXPECT_EQ(depth, Common::Limits::e_max_outline_depth);
}

TEST(Bookmark, EditingNeedsNoLinksThatLeadBack) {
    const auto doc = MakeOutline({"/Title (a) /First 6 0 R", "/Title (b) /Parent 5 0 R /Next 7 0 R",
                                  "/Title (c) /Parent 5 0 R /Next 8 0 R", "/Title (d) /Parent 5 0 R /Prev 8 0 R"});
    Bookmark top = doc->GetFirstBookmark();
    top.AddChild("last");
    top.Find("d").AddPrev("new");
    top.Find("c").Unlink();
    doc->AddRootBookmark(Bookmark::Create(*doc, "root"));
    EXPECT_EQ(Titles(doc->GetFirstBookmark()), "a(b new d last) root");
}

TEST(Bookmark, ALastOneFromALowerLevelIsNotFollowed) {  // TeX names the last of all
    const auto doc = MakeOutline({"/Title (a) /First 6 0 R /Last 6 0 R /Count -1", "/Title (b) /Parent 5 0 R"});
    doc->GetRoot()->FindDict("Outlines")->Put("Last", doc->GetSDFDoc().GetObj(6));
    doc->AddRootBookmark(Bookmark::Create(*doc, "root"));
    EXPECT_EQ(Titles(doc->GetFirstBookmark()), "a(b) root");
}

}  // namespace
}  // namespace vnx::PDF
