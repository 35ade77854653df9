#include "Common/ByteOrder.h"
#include "Save/SaveSupport.h"

namespace vnx::SDF {
namespace {

using namespace vnx::Test;

TEST(SDFLinarDoc, WritesHintsThatHold) {
    const struct {
        const char* what;
        std::vector<std::string> objects;
    } cases[] = {
        {"one page",                                   OnePage("")                                                 },
        {"outlines first",                             Book("/PageMode /UseOutlines")                              },
        {"a font that opening needs",                  Book("/AcroForm <</Fields [] /DR <</Font <</B 10 0 R>>>>>>")},
        {"content that the catalog names too",         Book("/Extra 7 0 R /Gone 99 0 R")                           },
        {"outlines that are a number",                 Book("/Outlines 7")                                         },
        {"a page twice and a direct one",
         {"/Type /Catalog /Pages 2 0 R",
          "/Type /Pages /Count 3 /Kids [3 0 R 3 0 R <</Type /Page /Parent 2 0 R /Contents 4 0 R>>]",
          "/Type /Page /Parent 2 0 R /Contents 4 0 R", "<</Length 5 0 R>>stream\nq Q\nendstream", "3"}             },
        {"a circle, a shared node and a missing page",
         {"/Type /Catalog /Pages 2 0 R", "/Type /Pages /Count 3 /Kids [3 0 R 3 0 R 9 0 R]",
          "/Type /Pages /Count 1 /Kids [2 0 R 4 0 R]", "/Type /Page"}                                              },
    };
    const TempFolder folder;
    for (const auto& c : cases) {
        for (const uint32_t flags : {0, 32}) {
            SDFLinarDoc doc(AsBytes(MakeFile(c.objects)));
            const std::string path = SaveAs(doc, folder / "out.pdf", SDFDoc::e_linearized | flags);
            const Outcome check = RunProgram({"qpdf", "--check-linearization", path});
            EXPECT_EQ(check.output + check.errors, path + ": no linearization errors\n") << c.what << ' ' << flags;
            EXPECT_TRUE(doc.GetHintStream()) << c.what;
        }
    }
}

TEST(SDFLinarDoc, HintsTellOfThumbnails) {
    SDFLinarDoc doc(AsBytes(BookFile()));
    const Obj* thumbnail = doc.GetObj(12);
    SaveToText(doc, SDFDoc::e_linearized);
    const Obj* hints = doc.GetHintStream();
    const std::vector<uint8_t> table = ReadDecodedStream(*hints);
    const auto number = [&](size_t i) { return Common::ReadBigEndian(table, hints->FindInt("T") + 4 * i, 4); };
    EXPECT_EQ(number(0), thumbnail->GetObjNum());
    EXPECT_EQ(number(2), 1) << "the number of pages that have one";
}

TEST(SDFLinarDoc, PushesAttributesDownAndDropsOrphans) {
    SDFLinarDoc doc(AsBytes(BookFile()));
    const Obj *pages = doc.GetObj(2), *first_page = doc.GetObj(3), *orphan = doc.GetObj(16);
    EXPECT_EQ(SaveToText(doc, SDFDoc::e_linearized | SDFDoc::e_compatibility).find("Orphan"), std::string::npos);
    EXPECT_TRUE(orphan->IsFree() && orphan->IsNull());
    EXPECT_TRUE(first_page->FindObj("MediaBox") && !pages->FindObj("MediaBox"));
    EXPECT_EQ(doc.GetLinearizationDict()->FindInt("O"), static_cast<int>(first_page->GetObjNum()));
}

TEST(SDFLinarDoc, RenumbersWithoutSaving) {
    const TempFolder folder;
    SDFLinarDoc doc(AsBytes(BookFile()));
    const Obj* second_page = doc.GetObj(4);
    doc.LinO(true);
    EXPECT_EQ(second_page->GetObjNum(), 1u);
    EXPECT_TRUE(IsSoundBook(SaveAs(doc, folder / "out.pdf", SDFDoc::e_incremental), "Old title"));
}

TEST(SDFLinarDoc, NeedsAPage) {
    for (const char* pages : {"/Type /Pages /Kids [2 0 R] /Parent 2 0 R", "/Type /Action /S /GoTo"}) {
        SDFLinarDoc doc(AsBytes(MakeFile({"/Type /Catalog /Pages 2 0 R", pages})));
        EXPECT_FAILS(SaveToText(doc, SDFDoc::e_linearized), "during linearization: The document contains no pages.");
    }
}

}  // namespace
}  // namespace vnx::SDF
