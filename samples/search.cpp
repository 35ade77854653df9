// Lists every place of a word with the text around it, and highlights them in a copy of the document.

#include "CommandLine.h"
#include "PDF/Annots/TextMarkup.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"
#include "PDF/TextSearch.h"

using namespace vnx;

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 3, "search [--comment TEXT] [--password P] WORD FILE.pdf [OUT.pdf]");
    Corvix::Initialize();

    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile(1)));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    PDF::TextSearch search;
    search.SetScope(PDF::TextSearch::e_displayed);  // with what stands in form fields and comments
    search.Begin(doc, UString::FromUtf8(arguments.GetFile(0)),
                 PDF::TextSearch::e_highlight | PDF::TextSearch::e_ambient_string);
    int page_num = 0;
    UString found, around;
    for (PDF::Highlights hit; search.Run(page_num, found, around, hit) == PDF::TextSearch::e_found;) {
        std::printf("page %d: %s\n", page_num, around.ConvertToUtf8().c_str());

        auto mark = PDF::Annots::Highlight::Create(doc.GetSDFDoc(), PDF::Rect());  // grows over what it marks
        int count = 0;
        for (hit.Begin(doc); hit.HasNext(); hit.Next())
            for (const PDF::QuadPoint& quad : hit.GetCurrentQuads())
                mark.SetQuadPoint(count++, quad);
        mark.SetColor(PDF::ColorPt(1, 0.9, 0));
        mark.SetContents(UString::FromUtf8(arguments.Get("--comment")));
        mark.RefreshAppearance();
        doc.GetPage(page_num).AnnotPushBack(mark.GetSDFObj());
    }
    if (arguments.HasFile(2))
        doc.Save(UString::FromUtf8(arguments.GetFile(2)), SDF::SDFDoc::e_incremental);
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
