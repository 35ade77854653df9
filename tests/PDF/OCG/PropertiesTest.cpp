#include <gtest/gtest.h>

#include "PDF/OCG/Group.h"
#include "PDF/PageSet.h"
#include "PDF/Stamper.h"
#include "Support/DocChecks.h"

namespace vnx::PDF::OCG {
namespace {

using namespace Test;

/// A page with the word on a layer, object 6, which only `catalog` may list.
std::unique_ptr<PDFDoc> MakeLayer(const std::string& word, const std::string& catalog = "") {
    auto objects = OnePage("/OC /L BDC BT /F 9 Tf 5 50 Td (" + word + ") Tj ET EMC",
                           "/Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>>>> /Properties <</L 5 0 R>>",
                           {"/Type /OCMD /OCGs [6 0 R]", "/Type /OCG /Name (" + word + ")"});
    objects[0] += catalog;
    return MakeDoc(objects);
}

void AddLayer(PDFDoc& doc) {
    Group::Create(doc, u"new");
    Config::Create(doc, /*default_config=*/true);
}

void StampText(PDFDoc& doc) { Stamper(Stamper::e_font_size, 9).StampText(doc, u"DRAFT", PageSet(1)); }

void StampPage(PDFDoc& doc) {
    Stamper stamper(Stamper::e_relative_scale, 0.5, 0.5);
    stamper.SetAlignment(Stamper::e_horizontal_center, Stamper::e_vertical_bottom);
    stamper.StampPage(doc, MakeLayer("other")->GetPage(1), PageSet(1));
}

void InsertListed(PDFDoc& doc) {
    doc.InsertPages(2, *MakeLayer("hidden", "/OCProperties <</OCGs [6 0 R] /D <</OFF [6 0 R]>>>>"), 1, 1);
}

void InsertUnlisted(PDFDoc& doc) {
    AddLayer(doc);
    doc.InsertPages(2, *MakeLayer("other"), 1, 1);
}

void AddLayerBeforeInserting(PDFDoc& doc) {
    const Page page = doc.ImportPages({MakeLayer("other")->GetPage(1)}).front();
    AddLayer(doc);
    doc.PagePushBack(page);
}

void AddLayerWhileAPageIsOut(PDFDoc& doc) {
    const Page page = doc.GetPage(1);
    doc.PageRemove(doc.PageFind(1));
    AddLayer(doc);
    doc.PagePushBack(page);
}

TEST(Properties, TheFirstListHidesNothing) {
    const struct {
        const char* what;
        void (*change)(PDFDoc& doc);
        const char* words;
    } cases[] = {
        {"a new layer",                   &AddLayer,                "own"      },
        {"a stamp",                       &StampText,               "own DRAFT"},
        {"a page as a stamp",             &StampPage,               "own other"},
        {"pages that bring a list",       &InsertListed,            "own"      },
        {"pages that bring none",         &InsertUnlisted,          "own other"},
        {"pages that are inserted later", &AddLayerBeforeInserting, "own other"},
        {"pages that come back",          &AddLayerWhileAPageIsOut, "own"      },
    };
    for (const auto& c : cases)
        for (const char* list : {"", "/OCProperties <</OCGs [] /D <</BaseState /OFF>>>>"}) {
            const auto doc = MakeLayer("own", list);
            c.change(*doc);
            const TempFolder folder;
            EXPECT_EQ(CheckedWords(SaveIn(folder, *doc)), c.words) << c.what << ' ' << list;
        }
}

}  // namespace
}  // namespace vnx::PDF::OCG
