#include "PDF/Annots/Link.h"
#include "PDF/Text/LinkifyPDF.h"
#include "Support/Expect.h"
#include "Support/Run.h"
#include "Support/TextDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using Addresses = std::vector<std::string>;

/// In the order in which they were made.
Addresses LinkAddresses(PDFDoc& doc) {
    LinkifyPDF(doc).CreateLinkAnnots();
    Addresses addresses;
    const Page page = doc.GetPage(1);
    for (size_t i = page.GetNumAnnots(); i-- > 0;)
        if (const SDF::Obj* action = page.GetAnnot(i)->FindObj("A"))
            addresses.emplace_back(action->GetValue("URI")->GetStringView());
    return addresses;
}

TEST(LinkifyPDF, FindsAddresses) {
    const std::pair<const char*, Addresses> cases[] = {
        {"See https://a.org/x?y=1&z. Or not", {"https://a.org/x?y=1&z"}                 },
        {"(at WWW.a.org/Tea_(drink)), then",  {"WWW.a.org/Tea_(drink)"}                 },
        {"ME.{too}@A-B.ORG, not me@home",     {"ME.{too}@A-B.ORG"}                      },
        {"go to www.long-\nname.org at once", {"www.long-name.org", "www.long-name.org"}},
        {"nothing here",                      {}                                        },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(LinkAddresses(*MakeTextDoc({Lines(text)})), expected) << text;
}

TEST(LinkifyPDF, AddsNoLinkWhereOneCoversTheAddress) {
    const auto doc = MakeTextDoc({Lines("www.a.org\nwww.b.org")},
                                 "/Annots [<</Subtype /Link /Rect [0 192 99 220] /Dest [0 /Fit]>>]");
    EXPECT_EQ(LinkAddresses(*doc), Addresses{"www.b.org"});
    EXPECT_EQ(LinkAddresses(*doc), Addresses{"www.b.org"});
    EXPECT_EQ(Annot(doc->GetPage(1).GetAnnot(0)).GetBorderStyle().width, 0);

    const TempFolder folder;
    const std::string path = SaveIn(folder, *doc);
    EXPECT_EQ(RunProgram({"qpdf", "--check", path}).status, 0);
    EXPECT_NE(RunProgram({"pdfinfo", "-url", path}).output.find("http://www.b.org"), std::string::npos);
}

TEST(LinkifyPDF, AnswersAViewerPageByPage) {
    const auto doc = MakeTextDoc({Lines("at www.a.org")});
    const SDF::Obj* page = doc->GetPage(1).GetSDFObj();
    Common::CancelFlag cancel = true;
    LinkifyPDF links;
    links.SetCancelFlag(&cancel);
    EXPECT_TRUE(links.LinkifyPage(doc.get(), 1));
    EXPECT_FALSE(links.GetLinkAt(page, 50, 202).is_valid);

    cancel = false;
    EXPECT_TRUE(links.LinkifyPage(doc.get(), 1));
    EXPECT_EQ(links.GetLinkAt(page, 50, 202).address, "www.a.org");
    EXPECT_FALSE(links.GetLinkAt(page, 15, 202).is_valid);
    EXPECT_FAILS(links.LinkifyPage(doc.get(), 2), "The instance hasn't been initialized yet.");
    links.Reset();
    EXPECT_FALSE(links.GetLinkAt(page, 50, 202).is_valid);
}

}  // namespace
}  // namespace vnx::PDF
