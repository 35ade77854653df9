/*
 * Opens an XPS package as a PDF document while its bytes are still arriving. Each test builds
 * three pages in memory and gives them to a Source that serves only up to the middle of the third
 * page's first range. The download is driven in a fixed order: OpenDoc, SetDoc on the host's link,
 * then StartReporting. One test then releases the held bytes and checks the finished document, the
 * other destroys the document while the third page is still missing.
 */
#include "PDF/Annots/Text.h"
#include "PDF/PDFDocLock.h"
#include "PDF/Pages/PageTree.h"
#include "Support/DocChecks.h"
#include "Support/DownloadSource.h"
#include "Support/Expect.h"
#include "Support/MakeXps.h"
#include "Support/TestFonts.h"
#include "XPS/Package.h"
#include "XPS2PDF/PackageDownload.h"

namespace vnx::xps2pdf {
namespace {

using namespace Test;

/// A page whose part takes several blocks.
std::string MakePage(const std::string& text, const std::string& link = "") {
    std::string filling;
    // Mapping each byte to a letter, such as 27 to 'b', keeps hyphens out, so nothing in the
    // filling can end the XML comment early.
    for (const unsigned char c : Noise(400000))
        filling += static_cast<char>('a' + c % 26);
    return "<!--" + filling + "--><Glyphs Name='" + text + "' " + link +
           " Fill='#000000' FontUri='/mono.ttf' FontRenderingEmSize='10' OriginX='50' OriginY='50' UnicodeString='" +
           text + "'/>";
}

/// A test program has only what it names.
[[maybe_unused]] const auto links_the_hook = &OpenArrivingPackage;

bool IsPlaceholder(const PDF::PDFDoc& doc, int page_num) {
    return doc.GetPage(page_num).GetSDFObj()->FindBool(PDF::PageTree::e_placeholder_key);
}

TEST(PackageDownload, MakesEachPageOnceItIsHere) {
    const std::string file = MakeXps(
        {
            MakePage("one", "FixedPage.NavigateUri='1.fdoc#three'"), MakePage("two"), MakePage("three")
    },
        {{"/mono.ttf", ReadFile(FontPath("DejaVu Sans Mono"))}});
    // For a range at offset 1000 with length 400 the source stops at 1200: page 3 has begun but
    // can't be complete.
    const xps::Package::Range held = xps::Package(Input(file)).GetPageRanges(3).front();
    Source source(file, held.offset + held.length / 2);
    Host host;
    const auto download = std::make_shared<LinearDownloader>(host.link, source.GetSize(), source.GetProc());
    const std::unique_ptr<PDF::PDFDoc> doc = download->OpenDoc({});
    host.link->SetDoc(&doc->GetSDFDoc());
    download->StartReporting();

    EXPECT_TRUE(host.Hears("page 1"));
    EXPECT_TRUE(host.Hears("page 2"));
    const TempFolder folder;
    {
        const PDF::PDFDocLock lock(doc.get(), true);
        EXPECT_EQ(doc->GetPageCount(), 3);
        EXPECT_FALSE(IsPlaceholder(*doc, 1));
        EXPECT_TRUE(IsPlaceholder(*doc, 3));
        EXPECT_EQ(doc->GetPage(3).GetPageWidth(), 612);
        // The annotation goes on the placeholder. It must still be there once the real page has
        // taken its place, which the count after "finished" checks.
        PDF::Page page = doc->GetPage(3);
        page.AnnotPushBack(PDF::Annots::Text::Create(doc->GetSDFDoc(), PDF::Rect(1, 1, 9, 9)).GetSDFObj());
    }
    EXPECT_FAILS(SaveIn(folder, *doc), "can't be saved before all of it has arrived");

    source.Release();
    EXPECT_TRUE(host.Hears("finished"));
    EXPECT_EQ(doc->GetPage(3).GetNumAnnots(), 1);
    // This one is the link that NavigateUri made to page three.
    EXPECT_EQ(doc->GetPage(1).GetNumAnnots(), 1);
    EXPECT_EQ(CheckedWords(SaveIn(folder, *doc)), "one two three");
}

TEST(PackageDownload, EndsWithItsDocument) {
    const std::string file = MakeXps(
        {
            MakePage("one"), MakePage("two"), MakePage("three")
    },
        {{"/mono.ttf", ReadFile(FontPath("DejaVu Sans Mono"))}});
    const xps::Package::Range held = xps::Package(Input(file)).GetPageRanges(3).front();
    Source source(file, held.offset + held.length / 2);
    Host host;
    const auto download = std::make_shared<LinearDownloader>(host.link, source.GetSize(), source.GetProc());
    std::unique_ptr<PDF::PDFDoc> doc = download->OpenDoc({});
    host.link->SetDoc(&doc->GetSDFDoc());
    download->StartReporting();
    EXPECT_TRUE(host.Hears("page 1"));
    // The source is never released, so only the end of the document can have stopped the download.
    doc.reset();
    EXPECT_TRUE(download->IsStopped());
}

}  // namespace
}  // namespace vnx::xps2pdf
