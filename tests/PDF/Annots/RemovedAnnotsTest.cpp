#include <gtest/gtest.h>

#include "PDF/Annots/RemovedAnnots.h"
#include "Support/DocChecks.h"
#include "Support/Forms.h"

namespace vnx::PDF::Annots {
namespace {

using namespace Test;

TEST(RemovedAnnots, AnswersStayWhenAnybodyDeletesAComment) {
    const auto doc = MakeDoc(OnePage(
        "", "",
        {"/Subtype /Text /Contents (secret) /Popup 6 0 R /StructParent 0", "/Subtype /Popup /Parent 5 0 R",
         "/Subtype /Text /Contents (answer) /IRT 5 0 R",
         "/Subtype /Text /IRT 5 0 R /StateModel /Review /State (Accepted)",
         "/Subtype /Text /Contents (further) /IRT 7 0 R", "/S /Annot /P 11 0 R /K [1 <</Type /OBJR /Obj 5 0 R>>]",
         "/Type /StructTreeRoot /K 10 0 R /ParentTree <</Nums [0 10 0 R]>>"},
        "/Annots [5 0 R 6 0 R 7 0 R 8 0 R 9 0 R]"));
    doc->GetRoot()->Put("StructTreeRoot", doc->GetSDFDoc().GetObj(11));
    DeleteAnnot(doc->GetPage(1), doc->GetSDFDoc().GetObj(5));
    EXPECT_EQ(Syntax(doc->GetPage(1).GetAnnots()), "[7 0 R 9 0 R]");
    EXPECT_EQ(Syntax(doc->GetSDFDoc().GetObj(10)->FindObj("K")), "[1]");
    EXPECT_FALSE(doc->GetSDFDoc().GetObj(7)->HasKey("IRT"));
    EXPECT_TRUE(doc->GetSDFDoc().GetObj(9)->HasKey("IRT"));
    const TempFolder folder;
    EXPECT_EQ(FindWords(AllContent(SaveIn(folder, *doc)), {"secret", "answer", "Accepted", "further"}),
              "answer further ");
}

TEST(RemovedAnnots, AFlattenedFormLeavesNoFields) {
    for (const bool forms_only : {false, true}) {
        SCOPED_TRACE(forms_only);
        auto objects = FormPage({"/Subtype /Widget /FT /Tx /Rect [0 0 90 20] /T (name) /V (Anna) /StructParent 0",
                                 "/Subtype /Widget /FT /Tx /Ff 8192 /Rect [0 30 90 50] /T (key) /V (secret)",
                                 "/Subtype /Text /F 32 /Rect [0 0 9 9] /Contents (unseen)",
                                 "/S /Form /P 9 0 R /K <</Type /OBJR /Obj 5 0 R>>",
                                 "/Type /StructTreeRoot /K [8 0 R <</S /Form /K [<</Type /OBJR /Obj 6 0 R>>]>>]",
                                 "/Title (t) /A <</S /ResetForm /Fields [6 0 R]>>"},
                                "/XFA [(datasets) 11 0 R]", 3);
        objects.push_back(Stream("/Type /EmbeddedFile", "<data>secret</data>"));
        objects[0] += " /StructTreeRoot 9 0 R /Outlines <</First 10 0 R>>";
        const auto doc = MakeDoc(objects);
        doc->FlattenAnnotations(forms_only);
        const TempFolder folder;
        const std::string content = AllContent(SaveIn(folder, *doc));
        EXPECT_EQ(FindWords(content, {"(Anna)", "secret", "(name)", "/Widget", "/OBJR", "/AcroForm", "/XFA", "unseen"}),
                  forms_only ? "(Anna) unseen " : "(Anna) ");
        EXPECT_EQ(CheckedWords(folder / "saved.pdf"), "****** Anna");
    }
}

}  // namespace
}  // namespace vnx::PDF::Annots
