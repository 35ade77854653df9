#include <gtest/gtest.h>

#include "PDF/Pages/ResourceUsageScanner.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

TEST(ResourceUsageScanner, KeepsWhatAnythingDraws) {
    const struct {
        const char *what, *first_page, *second_page, *annots;
        bool stays;
    } cases[] = {
  // clang-format off
        {"nothing", "/Fm Do /Fm Do", "", "", false},
        {"the page", "/Im Do", "", "", true},
        {"a form", "/Draws Do", "", "", true},
        {"a pattern", "/Pattern CS /P SCN 0 0 1 1 re S", "", "", true},
        {"a soft mask", "/G gs 0 0 1 1 re f", "", "", true},
        {"a glyph that is not shown", "BT /T3 1 Tf (b) Tj ET", "", "", true},
        {"a page that was not asked for", "", "/Im Do", "", true},
        {"an appearance", "", "", "<</AP <</D <</On 8 0 R>>>>>>", true},
        {"a button's icon", "", "", "<</MK <</RI 8 0 R>>>>", true},
        {"a form that finds another image in another form", "/Renames Do /Borrows Do", "", "", true},
  // clang-format on
    };
    for (const auto& c : cases) {
        const auto doc = MakeDoc({
            "/Pages 2 0 R",
            "/Count 2 /Kids [3 0 R 4 0 R] /Resources <</XObject <</Im 7 0 R /Draws 8 0 R /Fm 9 0 R "
            "/Borrows 11 0 R /Renames 12 0 R>> /Pattern <</P 8 0 R>> "
            "/ExtGState <</G <</SMask <</S /Alpha /G 8 0 R>>>>>> /Font <</T3 10 0 R>>>>",
            "/Type /Page /Parent 2 0 R /Contents 5 0 R /Annots ["s + c.annots + "]",
            "/Type /Page /Parent 2 0 R /Contents 6 0 R",
            Stream("", c.first_page),
            Stream("", c.second_page),
            Stream("/Subtype /Image /Width 1 /Height 1 /ImageMask true", "x"),
            Stream("/Subtype /Form /Group <</S /Transparency>> /PatternType 1 /PaintType 1 /BBox [0 0 1 1]", "/Im Do"),
            Stream("/Subtype /Form /BBox [0 0 1 1]", "/Fm Do"),
            "/Subtype /Type3 /Widths [1] /FontMatrix [1 0 0 1 0 0] /FontBBox [0 0 1 1] /CharProcs <</a 8 0 R>> "
            "/Encoding "
            "<</Differences [97 /a]>>",
            Stream("/Subtype /Form /BBox [0 0 1 1] /Resources <<>>", "/Im Do"),
            Stream("/Subtype /Form /BBox [0 0 1 1] /Resources <</XObject <</Im 9 0 R>>>>", "/Borrows Do"),
        });
        RemoveUnusedResources(*doc, {true, false});
        const SDF::Obj* resources = doc->GetPage(1).GetResourceDict();
        EXPECT_EQ(resources->FindObj("XObject")->HasKey("Im"), c.stays) << c.what;
        EXPECT_EQ(resources->FindObj("Pattern")->Size(), 1u);
    }
}

TEST(ResourceUsageScanner, ARemovedPageLeavesTemplatesAndIconsTheirPictures) {
    const TempFolder folder;
    const auto doc = MakeDoc({
        "/Type /Catalog /Pages 2 0 R /Names <</Templates <</Names [(t) 5 0 R]>> /AP <</Names [(i) 10 0 R]>>>>",
        "/Type /Pages /Count 2 /Kids [3 0 R 4 0 R] /MediaBox [0 0 9 9] /Resources 6 0 R",
        "/Type /Page /Parent 2 0 R",
        "/Type /Page /Parent 2 0 R",
        "/Type /Template /Resources 6 0 R /Contents 7 0 R",
        "/XObject <</A 8 0 R /B 9 0 R /C 11 0 R>>",
        Stream("", "/A Do"),
        Stream("/Subtype /Form /BBox [0 0 9 9]", ""),
        Stream("/Subtype /Form /BBox [0 0 9 9]", ""),
        Stream("/Subtype /Form /BBox [0 0 9 9] /Resources 6 0 R", "/C Do"),
        Stream("/Subtype /Form /BBox [0 0 9 9]", ""),
    });
    doc->PageRemove(doc->PageFind(2));
    SaveIn(folder, *doc, SDF::SDFDoc::e_remove_unused);
    const SDF::Obj* listed = doc->GetPage(1).GetResourceDict()->FindObj("XObject");
    EXPECT_TRUE(listed->HasKey("A"));
    EXPECT_TRUE(listed->HasKey("C"));
    EXPECT_FALSE(listed->HasKey("B"));
}

TEST(ResourceUsageScanner, WhatARemovedPageAloneInheritedGoesWithIt) {
    for (const std::string parent : {"2 0 R", "5 0 R"}) {  // beside the other page, or in a node of its own
        const TempFolder folder;
        const auto doc = MakeDoc({
            "/Type /Catalog /Pages 2 0 R /Names <</Templates <</Names [(t) 9 0 R]>>>>",
            "/Type /Pages /Count 2 /MediaBox [0 0 9 9] /Resources 6 0 R /Kids [" + (parent == "2 0 R" ? "3"s : "5"s) +
                " 0 R 4 0 R]",
            "/Type /Page /Contents 7 0 R /Parent " + parent,
            "/Type /Page /Parent 2 0 R /Resources <<>>",
            "/Type /Pages /Parent 2 0 R /Count 1 /Kids [3 0 R] /Resources 6 0 R",
            "/XObject <</A 8 0 R /B 10 0 R>>",
            Stream("", "/A Do"),
            Stream("/Subtype /Form /BBox [0 0 9 9]", "% SECRET"),
            "/Type /Template /Parent 2 0 R /Contents 11 0 R",
            Stream("/Subtype /Form /BBox [0 0 9 9]", "% STAYS"),
            Stream("", "/B Do"),
        });
        doc->PageRemove(doc->PageBegin());
        const std::string saved = ReadFile(SaveIn(folder, *doc, SDF::SDFDoc::e_remove_unused));
        EXPECT_EQ(saved.find("SECRET"), std::string::npos) << parent;
        EXPECT_NE(saved.find("STAYS"), std::string::npos) << parent << ": the template draws it";
    }
}

}  // namespace
}  // namespace vnx::PDF
