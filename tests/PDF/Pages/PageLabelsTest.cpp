#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "PDF/PageLabel.h"
#include "PDF/PageSet.h"
#include "PDF/Pages/PageUtility.h"
#include "Support/DocChecks.h"
#include "Support/Run.h"

namespace vnx::PDF {
namespace {

using namespace Test;

std::string GetLabels(const PDFDoc& doc) {
    std::string labels;
    for (int page = 1; page <= doc.GetPageCount(); ++page)
        labels += (page > 1 ? "," : "") + doc.GetPageLabel(page).GetLabelTitle(page).ConvertToUtf8();
    return labels;
}

void SetLabel(PDFDoc& doc, int page, PageLabel::Style style, const char* prefix = "", int start = 1) {
    doc.SetPageLabel(page, PageLabel::Create(doc.GetSDFDoc(), style, prefix, start));
}

/// i, ii, iii, 1, 2, A-1, A-2
std::unique_ptr<PDFDoc> MakeLabelledPages() {
    auto doc = MakeNumberedPages("page", 7);
    SetLabel(*doc, 1, PageLabel::e_roman_lowercase);
    SetLabel(*doc, 4, PageLabel::e_decimal);
    SetLabel(*doc, 6, PageLabel::e_decimal, "A-");
    return doc;
}

TEST(PageLabels, StayWithTheirPages) {
    const struct {
        const char* what;
        std::function<void(PDFDoc& doc, PDFDoc& labelled, PDFDoc& plain)> edit;
        const char* expected;
    } cases[] = {
  // clang-format off
        {"the first page removed", [](auto& doc, auto&, auto&) { DeletePages(doc, {1}); }, "ii,iii,1,2,A-1,A-2"},
        {"one within a range", [](auto& doc, auto&, auto&) { DeletePages(doc, {2}); }, "i,iii,1,2,A-1,A-2"},
        {"a whole range", [](auto& doc, auto&, auto&) { DeletePages(doc, {4, 5}); }, "i,ii,iii,A-1,A-2"},
        {"the last page", [](auto& doc, auto&, auto&) { DeletePages(doc, {7}); }, "i,ii,iii,1,2,A-1"},
        {"a blank page in front", [](auto& doc, auto&, auto&) { doc.PagePushFront(doc.PageCreate()); },
         ",i,ii,iii,1,2,A-1,A-2"},
        {"between two ranges", [](auto& doc, auto&, auto&) { InsertBlankPages(doc, 4, 1, Rect(0, 0, 9, 9)); },
         "i,ii,iii,,1,2,A-1,A-2"},
        {"appended", [](auto& doc, auto&, auto&) { doc.PagePushBack(doc.PageCreate()); }, "i,ii,iii,1,2,A-1,A-2,A-3"},
        {"taken out and put in elsewhere", [](auto& doc, auto&, auto&) {
             const Page page = doc.GetPage(2);
             doc.PageRemove(doc.PageFind(2));
             doc.PageInsert(doc.PageFind(5), page);
         }, "i,iii,1,2,ii,A-1,A-2"},
        {"put in elsewhere, then taken out", [](auto& doc, auto&, auto&) {
             doc.PagePushBack(doc.GetPage(2));
             doc.PageRemove(doc.PageFind(2));
         }, "i,iii,1,2,A-1,A-2,ii"},
        {"of another document", [](auto& doc, auto& other, auto&) { doc.InsertPages(2, other, 3, 5); },
         "i,iii,1,2,ii,iii,1,2,A-1,A-2"},
        {"of another that has taken them out", [](auto& doc, auto& other, auto&) {
             const Page page = other.GetPage(6);
             other.PageRemove(other.PageFind(6));
             doc.PagePushFront(page);
         }, "A-1,i,ii,iii,1,2,A-1,A-2"},
        {"of another without labels", [](auto& doc, auto&, auto& plain) { doc.InsertPages(100, plain, 1, 2); },
         "i,ii,iii,1,2,A-1,A-2,A-3,A-4"},
        {"into one without labels", [](auto& doc, auto&, auto& plain) {
             plain.InsertPages(2, doc, 1, 2);
             doc = std::move(plain);
         }, "1,i,ii,2,3"},
        {"replaced", [](auto& doc, auto& other, auto&) { ReplacePages(other, {6, 7}, doc, 2, 4); },
         "i,ii,iii,2,A-1,A-2"},
        {"replaced by more", [](auto& doc, auto& other, auto&) { ReplacePages(other, {1, 2, 3}, doc, 2, 3); },
         "i,ii,iii,,1,2,A-1,A-2"},
        {"replaced by more at the end", [](auto& doc, auto&, auto& plain) { ReplacePages(plain, {1, 2, 3}, doc, 7, 7); },
         "i,ii,iii,1,2,A-1,A-2,A-3,A-4"},
  // clang-format on
    };
    const TempFolder folder;
    for (const auto& c : cases) {
        const auto doc = MakeLabelledPages(), labelled = MakeLabelledPages(), plain = MakeNumberedPages("plain", 3);
        c.edit(*doc, *labelled, *plain);
        EXPECT_EQ(GetLabels(*doc), c.expected) << c.what;
        const std::string path = SaveIn(folder, *doc, SDF::SDFDoc::e_remove_unused);
        EXPECT_EQ(GetLabels(PDFDoc(UString::FromUtf8(path))), c.expected) << c.what;
        EXPECT_EQ(ReadFile(path).find("__gelvane"), std::string::npos) << c.what;
    }
}

TEST(PageLabels, StayGoodForWhoHoldsThem) {
    const auto doc = MakeLabelledPages();
    const PageLabel label = doc->GetPageLabel(4);
    const Page page = doc->GetPage(4);
    doc->PageRemove(doc->PageFind(4));
    EXPECT_EQ(label.GetLabelTitle(4), "1");
    doc->PagePushFront(page);
    EXPECT_EQ(label.GetLabelTitle(4), "1");
    doc->SetPageLabel(5, label);
    EXPECT_EQ(GetLabels(*doc), "1,i,ii,iii,1,A-1,A-2");
}

TEST(PageLabels, GrowWithTheirPages) {
    for (const bool appends : {true, false}) {
        PDFDoc doc;
        std::vector<PageLabel> labels;
        std::string expected;
        for (int count = 1; count <= 300; ++count) {
            const int page = appends ? count : 1;
            doc.PageInsert(doc.PageFind(page), doc.PageCreate());
            labels.push_back(PageLabel::Create(doc.GetSDFDoc(), PageLabel::e_decimal));
            doc.SetPageLabel(page, labels.back());
            expected += (count > 1 ? ",A-" : "A-") + std::to_string(appends ? count : 301 - count);
        }
        for (int i = 0; i < 300; ++i) {  // hosts may keep them
            labels[i].SetPrefix("A-");
            labels[i].SetStart(i + 1);
        }
        EXPECT_EQ(GetLabels(doc), expected) << appends;
        EXPECT_LT(doc.GetSDFDoc().XRefSize(), 1000u) << appends;  // no copies of all labels for each page
    }
}

TEST(PageLabels, OutgrowTheCatalogAndTheirLimits) {
    auto objects = OnePage("");
    objects[0] += " /PageLabels <</Limits [0 0] /Nums [0 <</S /r>>]>>";
    const auto doc = MakeDoc(objects);
    doc->PagePushFront(doc->PageCreate());
    EXPECT_TRUE(doc->GetRoot()->FindObj("PageLabels")->IsIndirect());  // which others read again for each page
    EXPECT_EQ(GetLabels(*doc), ",i");
    doc->RemovePageLabel(2);
    EXPECT_EQ(GetLabels(*doc), ",");
}

TEST(PageLabels, AreSortedAgainWhereAHostAddsOne) {
    const auto doc = MakeLabelledPages();
    doc->PageRemove(doc->PageFind(7));
    SDF::Obj* const pairs = doc->GetRoot()->FindDict("PageLabels")->FindArray("Nums");
    pairs->PushBackNumber(1);
    pairs->PushBack(PageLabel::Create(doc->GetSDFDoc(), PageLabel::e_decimal, "B-").GetSDFObj());
    doc->PageRemove(doc->PageFind(1));
    EXPECT_EQ(GetLabels(*doc), "B-1,B-2,1,2,A-1");
}

TEST(PageLabels, AreNotMadeWhereNobodyHasAny) {
    const auto doc = MakeNumberedPages("a", 3), other = MakeNumberedPages("b", 3);
    doc->InsertPages(2, *other, 1, 3);
    doc->PageRemove(doc->PageFind(1));
    ReplacePages(*other, {1}, *doc, 2, 3);
    EXPECT_EQ(doc->GetRoot()->FindObj("PageLabels"), nullptr);
}

TEST(PageLabels, SurviveRandomEdits) {
    const TempFolder folder;
    const auto doc = MakeNumberedPages("page", 300);
    for (int page = 1; page <= 300; page += 3)  // enough for a tree of several levels
        SetLabel(*doc, page, static_cast<PageLabel::Style>(page % 5), "s", page);
    std::vector<std::string> expected;
    for (int page = 1; page <= 300; ++page)
        expected.push_back(doc->GetPageLabel(page).GetLabelTitle(page).ConvertToUtf8());

    std::minstd_rand random(1);
    for (int step = 0; step < 1000; ++step) {
        const auto from = static_cast<int>(random() % expected.size());
        const Page page = doc->GetPage(from + 1);
        const std::string label = expected[from];
        doc->PageRemove(doc->PageFind(from + 1));
        expected.erase(expected.begin() + from);
        if (step % 5 == 0)
            continue;
        const auto to = static_cast<int>(random() % (expected.size() + 1));
        doc->PageInsert(doc->PageFind(to + 1), page);
        expected.insert(expected.begin() + to, label);
    }
    for (size_t i = 0; i < expected.size(); ++i)
        ASSERT_EQ(doc->GetPageLabel(i + 1).GetLabelTitle(i + 1).ConvertToUtf8(), expected[i]) << i;
    const std::string path = SaveIn(folder, *doc);
    const auto check = RunProgram({"qpdf", "--json", "--json-key=pagelabels", path});
    EXPECT_EQ(check.status, 0);
    for (size_t i = 0; i < expected.size(); ++i)
        ASSERT_EQ(PDFDoc(UString::FromUtf8(path)).GetPageLabel(i + 1).GetLabelTitle(i + 1).ConvertToUtf8(),
                  expected[i]);
}

TEST(PageLabels, DamagedOnesKeepNoPageWhereItIs) {
    for (const char* const pairs : {"0 <</S /D>> 1", "(a) <</S /D>> 1 <</S /r>>"}) {
        SCOPED_TRACE(pairs);
        auto objects = OnePage("");
        objects[0] += std::string(" /PageLabels <</Nums [") + pairs + "]>>";
        const auto doc = MakeDoc(objects);
        PDFDoc other;
        other.InsertPages(1, *doc, 1, 1);
        EXPECT_EQ(other.GetPageCount(), 1);
        doc->PagePushBack(doc->GetPage(1));
        doc->PageRemove(doc->PageBegin());
        EXPECT_EQ(doc->GetPageCount(), 1);
    }
}

}  // namespace
}  // namespace vnx::PDF
