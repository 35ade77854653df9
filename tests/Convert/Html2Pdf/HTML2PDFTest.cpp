#include <gmock/gmock.h>

#include <filesystem>

#include "Convert/Convert.h"
#include "Convert/Html2Pdf/HTML2PDF.h"
#include "Convert/Html2Pdf/PageRepair.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/Run.h"
#include "Support/TextDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

UString Text(const std::string& text) { return UString::FromUtf8(text); }

/// Lets a shell script stand in for the program. $out is its last argument.
class FakeModule {
public:
    explicit FakeModule(const std::string& script) {
        const std::string path = m_folder.Write("html2pdf", "#!/bin/bash\nout=${!#}\n" + script);
        std::filesystem::permissions(path, std::filesystem::perms::owner_all);
        HTML2PDF::SetModulePath(Text(m_folder.GetPath()));
    }
    ~FakeModule() { HTML2PDF::SetModulePath({}); }

private:
    const TempFolder m_folder;
};

/// What the program is told, in brackets.
std::string ArgumentsOf(HTML2PDF& converter) {
    const FakeModule module("printf '[%s]' \"${@:1:$#-1}\"; echo");
    PDFDoc doc;
    EXPECT_FALSE(converter.Convert(doc));
    return converter.GetLog().substr(0, converter.GetLog().find('\n'));
}

TEST(HTML2PDF, TellsTheProgramWhatWasSet) {
    HTML2PDF converter;
    converter.SetMargins(u"1cm", u"2cm", u"3cm", u"4cm");
    converter.SetPaperSize(PaperSize::e_letter);
    converter.SetOutline(true, 4);
    converter.SetOutline(false);
    converter.SetPDFCompression(false);
    HTML2PDF::WebPageSettings settings;
    settings.SetZoom(1.25);
    settings.SetLoadErrorHandling(HTML2PDF::WebPageSettings::e_skip);
    settings.SetLoadErrorHandling(static_cast<HTML2PDF::WebPageSettings::ErrorHandling>(7));
    HTML2PDF::Proxy proxy;
    proxy.SetHost(u"gate");
    proxy.SetPort(0);
    settings.SetProxy(proxy);
    converter.InsertFromURL(u"my \"best\" page; ls.html", settings);
    settings.SetZoom(3);  // was copied
    converter.InsertFromURL(u"\"quoted page.png?x=1\"");
    EXPECT_EQ(ArgumentsOf(converter),
              "[--page-width][215.9mm][--page-height][279.4mm][--no-outline][--no-pdf-compression]"
              "[--margin-top][1cm][--margin-bottom][2cm][--margin-left][3cm][--margin-right][4cm]"
              "[my \"best\" page; ls.html][--load-error-handling][skip][--zoom][1.25][--proxy][http://gate:0]"
              "[quoted page.png?x=1]");
    EXPECT_FAILS(converter.InsertFromURL(u"--enable-local-file-access"), "An address can't begin with \"-\".");
}

TEST(HTML2PDF, KeepsPasswordsOffTheCommandLine) {
    HTML2PDF::WebPageSettings settings;
    settings.SetPassword(u"se cret");
    HTML2PDF::Proxy proxy;
    proxy.SetUsername(u"me");
    proxy.SetPassword(u"hidden");
    proxy.SetHost(u"gate");
    settings.SetProxy(proxy);
    HTML2PDF converter;
    converter.InsertFromURL(u"a", settings);
    EXPECT_EQ(ArgumentsOf(converter), "[a][--password][env:CORVIX_SECRET_1][--proxy][env:CORVIX_SECRET_2]");

    const FakeModule module("echo \"$CORVIX_SECRET_1 $CORVIX_SECRET_2\"");
    PDFDoc doc;
    converter.Convert(doc);
    EXPECT_EQ(converter.GetLog().substr(0, converter.GetLog().find('\n')), "se cret http://me:hidden@gate");
}

TEST(HTML2PDF, WritesPagesAndStyleSheetsAsEscapedUtf8) {
    HTML2PDF converter;
    converter.InsertFromURL(u"http://a/\"><script>.JPG");
    HTML2PDF::TOCSettings contents;
    contents.SetCaptionText(u"Übersicht R&D");
    converter.InsertTOC(contents);
    const FakeModule module("cat \"$1\"; xmllint --noout \"$6\" && grep '<h1>' \"$6\"");
    PDFDoc doc;
    converter.Convert(doc);
    EXPECT_THAT(converter.GetLog(), testing::HasSubstr("data=\"http://a/&quot;&gt;&lt;script&gt;.JPG\""));
    EXPECT_THAT(converter.GetLog(), testing::HasSubstr("<h1>Übersicht R&amp;D</h1>"));
}

TEST(HTML2PDF, JudgesByTheFileThatWasWritten) {
    const TempFolder folder;
    const std::string pages = SaveIn(folder, *MakeNumberedPages("page", 2));
    const auto doc = MakeNumberedPages("old", 1);
    HTML2PDF converter;
    converter.InsertFromURL(u"a");
    {
        const FakeModule module("cp " + pages + " $out; exit 1");
        EXPECT_TRUE(converter.Convert(*doc));
        EXPECT_EQ(converter.GetLog(), "Exit code: 0X1\n");
    }
    {
        const FakeModule module("echo 'http error -> 404'");
        EXPECT_FALSE(converter.Convert(*doc));
        EXPECT_EQ(converter.GetHTTPErrorCode(), 404);
        EXPECT_THAT(converter.GetLog(), testing::HasSubstr("Missing output file "));
    }
    {
        const FakeModule module("echo nonsense > $out");
        EXPECT_FALSE(converter.Convert(*doc));
        EXPECT_THAT(converter.GetLog(), testing::HasSubstr("Failed to create valid PDF: "));
    }
    EXPECT_EQ(CheckedWords(SaveIn(folder, *doc)), "old1 page1 page2");

    HTML2PDF::SetModulePath(u"/nowhere/html2pdf");
    EXPECT_FALSE(HTML2PDF::IsModuleAvailable());
    EXPECT_THROW(converter.Convert(*doc), Common::Exception);
    HTML2PDF::SetModulePath({});
}

std::string Shown(const char* text, int height) {
    return "BT /F 10 Tf 20 " + std::to_string(height) + " Td (" + text + ") Tj ET ";
}

TEST(HTML2PDF, PutsTogetherLinesThatAPageBreakCuts) {
    const std::string area = "q 0 50 300 200 re W n ";
    const std::string marked = "q 20 200 30 10 re W n " + Shown("marked", 200) + "Q ";
    const auto doc = MakeTextDoc({area + marked + Shown("whole", 100) + Shown("cut", 48) + "Q",
                                  area + Shown("cut", 248) + "20 247 30 1 re f " + Shown("next", 230) + "Q",
                                  marked + Shown("beside", 100)});
    convert_detail::RepairPageBreaks(*doc);
    const TempFolder folder;
    const std::string path = SaveIn(folder, *doc);
    EXPECT_EQ(CheckedWords(path), "marked whole cut next marked beside");
    const auto row = [&](int page, int height) { return PeerPixels(path, page).substr((299 - height) * 300, 300); };
    const std::string blank(300, '\xff');
    EXPECT_NE(row(1, 48), blank);
    EXPECT_EQ(row(2, 247), blank);
}

TEST(HTML2PDF, PrintsRealPages) {
    if (RunProgram({"which", "weasyprint"}).status != 0)
        GTEST_SKIP() << "there is no WeasyPrint";
    const TempFolder folder;
    const std::string page = folder.Write(
        "a page.html",
        "<link rel=attachment href='file:///etc/passwd'><h1>Größe</h1><a "
        "href='https://a.org/'>link</a><svg viewBox='0 0 1 1' width=9><path fill='currentColor' d='M0 0h1v1z'/></svg>"
        "<p dir=rtl>שלום one</p>"
        "<p>some <span style='background: yellow; overflow: hidden; display: inline-block'>marked</span> words <input "
        "value=typed>"
        "<ol start=5 style='page-break-before: always'><li>second</ol>"
        "<table><tr><td><div style='width: 25cm'>wide</div><td>table</table>");
    HTML2PDF::SetModulePath(Text(SamplePath("html2pdf")));
    PDFDoc doc;
    Convert::ToPdf(doc, Text(page));
    const std::string saved = SaveIn(folder, doc);
    EXPECT_EQ(CheckedWords(saved), "Größe link one \u202Bשלום\u202C some marked words typed 5. second wide table");
    EXPECT_EQ(RunProgram({"pdfdetach", "-list", saved}).output, "0 embedded files\n");
    EXPECT_THAT(RunProgram({"pdfinfo", "-url", saved}).output, testing::HasSubstr("https://a.org/"));
    HTML2PDF::SetModulePath({});
}

TEST(HTML2PDF, CutsNothingThatIsHigherThanAPage) {
    if (RunProgram({"which", "weasyprint"}).status != 0)
        GTEST_SKIP() << "there is no WeasyPrint";
    const TempFolder folder;
    HTML2PDF::SetModulePath(Text(SamplePath("html2pdf")));
    for (const std::string style : {"float: left", "display: inline-block", "position: absolute"}) {
        std::string text = "<div style='" + style + "'>";
        for (const char* word : {"one", "two", "three", "four", "five"})
            text += std::string("<p style='height: 11cm'>") + word + "</p>";
        PDFDoc doc;
        Convert::ToPdf(doc, Text(folder.Write("page.html", text)));
        EXPECT_EQ(CheckedWords(SaveIn(folder, doc)), "one two three four five") << style;
    }
    HTML2PDF::SetModulePath({});
}

TEST(HTML2PDF, PutsNothingOverWhatFloats) {
    if (RunProgram({"which", "weasyprint"}).status != 0)
        GTEST_SKIP() << "there is no WeasyPrint";
    const TempFolder folder;
    HTML2PDF::SetModulePath(Text(SamplePath("html2pdf")));
    for (const std::string style : {"display: flex", "overflow: hidden"}) {
        PDFDoc doc;
        Convert::ToPdf(
            doc, Text(folder.Write("page.html", "<div style='float: left; width: 5cm'>side</div><div style='" + style +
                                                    "'><div>text</div></div>")));
        EXPECT_THAT(RunProgram({"pdftotext", "-layout", SaveIn(folder, doc), "-"}).output,
                    testing::ContainsRegex("side +text"))
            << style;
    }
    HTML2PDF::SetModulePath({});
}

}  // namespace
}  // namespace vnx::PDF
