#include <gtest/gtest.h>

#include <thread>

#include "Common/HostException.h"
#include "PDF/PageIterator.h"
#include "SDF/Damage.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/FailingInput.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

const std::string catalog = "/Type /Catalog /Pages 2 0 R";
const std::string page = "/Type /Page";

/// The object numbers of the pages; 0 for one that the file doesn't have.
std::vector<int> Walk(const PDFDoc& doc, uint32_t object_count) {
    std::vector<int> pages;
    for (PageIterator it = doc.PageBegin(); it != doc.PageEnd(); ++it) {
        const uint32_t number = it->GetSDFObj()->GetObjNum();
        pages.push_back(number <= object_count ? number : 0);
    }
    return pages;
}

TEST(PageIterator, SteppingAndFindingAgreeOnOddTrees) {
    const struct {
        const char* what;
        std::vector<std::string> objects;  // from number 2 on
        std::vector<int> pages;
    } cases[] = {
  // clang-format off
        {"nested", {"/Count 3 /Kids [3 0 R 6 0 R]", "/Count 2 /Kids [4 0 R 5 0 R]", page, page, page}, {4, 5, 6}},
        {"the root is the page", {page}, {2}},
        {"an empty node", {"/Count 2 /Kids [3 0 R 4 0 R 5 0 R]", page, "/Count 0 /Kids []", page}, {3, 5}},
        {"a missing kid keeps its place", {"/Count 3 /Kids [3 0 R null 4 0 R]", page, page}, {3, 0, 4}},
        {"a page without a type", {"/Count 1 /Kids [3 0 R]", "/MediaBox [0 0 9 9]"}, {3}},
        {"more pages than the root counts", {"/Count 1 /Kids [3 0 R 4 0 R]", page, page}, {3, 4}},
        {"fewer pages than the root counts", {"/Count 2000000000 /Kids [3 0 R]", page}, {3}},
        {"a node without a count", {"/Count 2 /Kids [3 0 R]", "/Kids [4 0 R 5 0 R]", page, page}, {4, 5}},
        {"a node that counts too few", {"/Count 3 /Kids [3 0 R 6 0 R]", "/Count 1 /Kids [4 0 R 5 0 R]", page, page, page},
         {4, 5, 6}},
        {"a node that counts too many", {"/Count 3 /Kids [3 0 R 6 0 R]", "/Count 3 /Kids [4 0 R 5 0 R]", page, page, page},
         {4, 5, 6}},
        {"a root that counts its kids", {"/Count 3 /Kids [3 0 R 4 0 R 7 0 R]", page, "/Count 2 /Kids [5 0 R 6 0 R]", page,
         page, page}, {3, 5, 6, 7}},
        {"the root among its kids", {"/Count 2 /Kids [3 0 R 2 0 R 4 0 R]", page, page}, {3, 4}},
        {"nothing but a circle", {"/Count 5 /Kids [3 0 R]", "/Count 5 /Kids [2 0 R]"}, {}},
  // clang-format on
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<std::string> objects = c.objects;
        objects.insert(objects.begin(), catalog);
        const auto doc = MakeDoc(objects);
        EXPECT_EQ(doc->GetPageCount(), std::ssize(c.pages));
        EXPECT_EQ(Walk(*doc, objects.size()), c.pages);
        EXPECT_FALSE(doc->IsModified());
        for (PageIterator it = doc->PageBegin(); it != doc->PageEnd(); ++it) {
            EXPECT_EQ(doc->PageFind(it.GetPageNumber()), it);
            EXPECT_EQ(it->GetIndex(), it.GetPageNumber());
        }
    }
}

TEST(PageIterator, SearchesSharedEmptyNodesOnce) {
    std::vector<std::string> objects = {catalog};
    for (int node = 2; node < 100; ++node) {
        const std::string kid = std::to_string(node + 1) + " 0 R ";
        objects.push_back("/Count 9 /Kids [" + kid + kid + "]");
    }
    objects.push_back("/Count 0 /Kids []");
    EXPECT_FAILS(MakeDoc(objects)->GetPage(1), "The page does not exist");
}

TEST(PageIterator, RepeatsPagesOnlyToAnExtent) {
    std::string twelve_thousand, all_once;
    std::vector<std::string> many = {catalog, ""};
    for (int i = 0; i < 12'000; ++i) {
        twelve_thousand += "3 0 R ";
        all_once += std::to_string(many.size() + 1) + " 0 R ";
        many.push_back(page);
    }
    many[1] = "/Count 12000 /Kids [" + all_once + ']';
    std::vector<std::string> doubled = {catalog};
    for (int node = 2; node < 32; ++node) {
        const std::string kid = std::to_string(node + 1) + " 0 R ";
        doubled.push_back("/Count 9 /Kids [" + kid + kid + ']');
    }
    doubled.push_back(page);

    const struct {
        const char* what;
        std::vector<std::string> objects;
        int pages;
        bool is_noted;
    } cases[] = {
        {"a node named twice",
         {catalog, "/Count 4 /Kids [3 0 R 3 0 R]", "/Count 2 /Kids [4 0 R 5 0 R]", page, page},
         4,                                                                                                   false},
        {"thirty nodes that double", doubled,                                                         8192,   true },
        {"one page again and again", {catalog, "/Count 12000 /Kids [" + twelve_thousand + ']', page}, 10'001, true },
        {"as many pages, each once", many,                                                            12'000, false},
    };
    for (const auto& c : cases) {
        const auto doc = MakeDoc(c.objects);
        EXPECT_EQ(doc->GetPageCount(), c.pages) << c.what;
        EXPECT_EQ(std::ssize(Walk(*doc, 0)), c.pages) << c.what;
        EXPECT_TRUE(doc->GetPage(c.pages).IsValid()) << c.what;
        EXPECT_EQ(!SDF::GetDamageNotes(doc->GetSDFDoc()).empty(), c.is_noted) << c.what;

        doc->PageRemove(doc->PageFind(c.pages));
        EXPECT_EQ(std::ssize(Walk(*doc, 0)), doc->GetPageCount()) << c.what;
    }
}

TEST(PageIterator, StepsBackAndRefusesToLeaveTheDocument) {
    const auto doc =
        MakeDoc({catalog, "/Count 3 /Kids [3 0 R 6 0 R]", "/Count 2 /Kids [4 0 R 5 0 R]", page, page, page});
    PageIterator it = doc->PageEnd();
    EXPECT_FAILS(++it, "Invalid increment operation");
    for (int number = 3; number >= 1; --number) {
        it.decrement();
        EXPECT_EQ(it, doc->PageFind(number));
    }
    EXPECT_FAILS(it.decrement(), "Invalid decrement operation");
    EXPECT_FAILS(it.GetKidsIndex(2), "Invalid index in Kids index stack.");
    EXPECT_FAILS(MakeDoc({catalog, "/Type /Pages"})->PageFind(1), "Page root is not valid.");
}

TEST(PageIterator, SeesChangesMadeThroughTheObjects) {
    const auto doc = MakeNumberedPages("p", 3);
    const Page last = doc->GetPage(3);
    EXPECT_EQ(last.GetIndex(), 3);

    SDF::Obj* kids = doc->GetPages()->FindObj("Kids");
    kids->PushFront(kids->TakeAt(2));
    EXPECT_EQ(last.GetIndex(), 1);
    EXPECT_EQ(doc->GetPage(1), last);
}

TEST(PageIterator, TheEndIsNoPage) {
    const auto doc = MakeNumberedPages("p", 1);
    Page end = *doc->PageFind(99);
    EXPECT_FALSE(end.IsValid());
    EXPECT_FAILS(end.SetRotation(Page::e_90), "The page does not exist");
    EXPECT_EQ(doc->GetPage(1).GetRotation(), Page::e_0);
}

TEST(PageIterator, ServesManyReadersAtOnce) {
    const auto doc = MakeNumberedPages("p", 200);
    std::vector<std::jthread> readers;
    for (int i = 0; i < 4; ++i)
        readers.emplace_back([&doc] {
            for (int number = 200; number >= 1; --number)
                EXPECT_EQ(doc->GetPage(number).GetIndex(), number);
        });
}

TEST(PageIterator, FindsAllPagesOnceTheFileCanBeReadAgain) {
    for (const int count : {3, 1200}) {  // of many pages, most are loaded only when somebody steps onto them
        std::vector<std::string> objects = {catalog, "/Count " + std::to_string(count) + " /Kids ["};
        for (int i = 0; i < count; ++i) {
            objects[1] += std::to_string(objects.size() + 1) + " 0 R ";
            objects.push_back(page);
        }
        objects[1] += "]";
        const std::string file = MakeFile(objects);
        for (int reads = 0, left = -1; left < 0; reads += 1 + reads / 4) {
            left = INT_MAX;
            const PDFDoc doc(std::make_unique<FailingInput>(file, left));
            const Page last(doc.GetSDFDoc().GetObj(objects.size()));
            left = reads;
            for (int attempt = 0; attempt < 2; ++attempt)
                try {
                    EXPECT_EQ(last.GetIndex(), count) << reads;
                    EXPECT_EQ(doc.GetPageCount(), count) << reads;
                } catch (const Common::HostException&) {
                    EXPECT_EQ(attempt, 0) << reads;
                }
        }
    }
}

}  // namespace
}  // namespace vnx::PDF
