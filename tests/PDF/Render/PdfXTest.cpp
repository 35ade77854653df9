#include "PDF/Render/PdfX.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(PdfX, IsWhatTheDocumentSays) {
    const struct {
        const char *what, *info, *metadata;
        bool expected;
    } cases[] = {
        {"nothing",          "",                                "",                                               false},
        {"PDF/X-1a:2001",    "/GTS_PDFXConformance (PDF/X-1a)", "",                                               true },
        {"PDF/X-3:2003",     "/GTS_PDFXVersion (PDF/X-3:2003)", "",                                               true },
        {"PDF/X-4",          "",                                "<x:GTS_PDFXVersion>PDF/X-4</x:GTS_PDFXVersion>", true },
        {"another property", "",                                "<x:GTS_Other>PDF/X-4</x:GTS_Other>",             false},
        {"broken metadata",  "",                                "<",                                              false},
    };
    for (const auto& c : cases) {
        auto objects =
            OnePage("", "",
                    {std::string("/Title (t) ") + c.info,
                     Stream("/Type /Metadata /Subtype /XML",
                            std::string("<r xmlns:x=\"http://www.npes.org/pdfx/ns/id/\">") + c.metadata + "</r>")});
        objects[0] += " /Metadata 6 0 R";
        EXPECT_EQ(IsPdfX(MakeDoc(objects, "/Info 5 0 R")->GetSDFDoc()), c.expected) << c.what;
    }
}

}  // namespace
}  // namespace vnx::PDF
