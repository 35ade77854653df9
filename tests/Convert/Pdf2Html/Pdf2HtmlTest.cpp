#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "Convert/Convert.h"
#include "Convert/Pdf2Html/WebPageConverter.h"
#include "Filters/Deflater.h"
#include "PDF/Action.h"
#include "PDF/Bookmark.h"
#include "PDF/Destination.h"
#include "PDF/PDFDocViewPrefs.h"
#include "PDF/Page.h"
#include "SDF/Damage.h"
#include "SDF/ObjSet.h"
#include "Support/Bytes.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/Files.h"
#include "Support/Forms.h"
#include "Support/FullDisk.h"
#include "Support/Run.h"
#include "Support/TextDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using namespace std::string_literals;
using testing::HasSubstr;
using testing::Not;

class Pdf2HtmlTest : public testing::Test {
protected:
    /// The first page, once a parser has accepted it.
    std::string MakePage(const PDFDoc& doc, const HTMLOutputOptions& options = {}) {
        pdf2html::WebPageConverter(doc, UString::FromUtf8(m_folder / "out"), options).Convert();
        EXPECT_EQ(RunProgram({"xmllint", "--noout", m_folder / "out/cover.xhtml"}).errors, "");
        return Read("cover.xhtml");
    }
    std::string Read(const std::string& name) const { return ReadFile(m_folder / ("out/" + name)); }
    bool Exists(const std::string& name) const { return std::filesystem::exists(m_folder / ("out/" + name)); }

    TempFolder m_folder;
};

TEST_F(Pdf2HtmlTest, PutsTextWhereThePageHasIt) {
    const struct {
        const char *what, *page, *content, *place;
    } cases[] = {
        {"as it is",        "",                         "BT /F 12 Tf 72 100 Td (H) Tj ET",                "left:4608px;bottom:6400px;"  },
        {"a turned page",   "/Rotate 90",               "BT /F 12 Tf 72 100 Td (H) Tj ET",                "left:6400px;bottom:14592px;" },
        {"a crop box",      "/CropBox [50 50 200 200]", "BT /F 12 Tf 72 100 Td (H) Tj ET",                "left:1408px;bottom:3200px;"  },
        {"narrow text",     "",                         "BT /F 10 Tf 80 Tz 100 100 Td (H ) Tj (H) Tj ET", "left:7014.4px;bottom:6400px;"},
        {"a scaled matrix", "",                         "2 0 0 2 0 0 cm BT /F 6 Tf 36 50 Td (H) Tj ET",   "left:4608px;bottom:6400px;"  },
        {"after a raise",   "",                         "BT /F 9 Tf 9 10 Td 5 Ts (H) Tj 0 Ts (H) Tj ET",  "left:921.6px;bottom:640px;"  },
    };
    for (const auto& c : cases)
        EXPECT_THAT(MakePage(*MakeTextDoc({c.content}, c.page)), HasSubstr(c.place)) << c.what;
}

TEST_F(Pdf2HtmlTest, LinesStandAsHighWhereAPageHoldsItsFontItself) {
    const auto get_place = [&](const std::string& font) {
        const std::string resources = "/Resources <</Font <</F " + font + ">> >>";
        const std::string page = MakePage(*MakeTextDoc({Lines("no\n(gypsy)") + "50 50 9 9 re f"}, resources));
        const size_t start = page.find("left:640px;bottom:");
        return page.substr(start, page.find("px;color", start) - start);
    };
    EXPECT_EQ(get_place("<</Type /Font /Subtype /Type1 /BaseFont /Courier>>"), get_place("3 0 R"));
}

TEST_F(Pdf2HtmlTest, WritesCharactersThatTheFontShows) {
    const std::string page = MakePage(*MakeTextDoc({"BT /F 10 Tf 10 100 Td (a<b \\003) Tj ET 50 50 9 9 re f"}));
    EXPECT_THAT(page, HasSubstr(">a&lt;b &#")) << "the smiley has a code of its own";
    EXPECT_THAT(Read("css/FontSrc.css"), HasSubstr("url(../fonts/f0.otf)"));
    EXPECT_TRUE(Exists("fonts/f0.otf"));
    EXPECT_TRUE(Exists("images/bg001.jpg"));
    EXPECT_THAT(page, HasSubstr("color:black"));
}

TEST_F(Pdf2HtmlTest, ShowsWhatIsUnderAWatermark) {
    const auto doc = MakeTextDoc({"/G gs BT /F 40 Tf 10 100 Td (DRAFT) Tj ET"},
                                 "/Resources <</Font <</F 3 0 R>> /ExtGState <</G <</ca 0.5>> >> >>");
    EXPECT_THAT(MakePage(*doc), HasSubstr("color:black;opacity:0.5;"));
}

TEST_F(Pdf2HtmlTest, ShowsTheOverprintOfPDFXUnderItsText) {
    const auto doc =
        MakeTextDoc({"/O gs 1 0 0 0 k 0 0 200 200 re f 0 0 1 0 k 0 0 200 200 re f BT /F 12 Tf 10 100 Td (words) Tj ET"},
                    "/Resources <</Font <</F 3 0 R>> /ExtGState <</O <</OP true /op true /OPM 1>> >> >>");
    for (const bool is_pdfx : {false, true}) {
        if (is_pdfx)
            doc->GetTrailer()->PutDict("Info")->PutText("GTS_PDFXVersion", u"PDF/X-4");
        const std::string page = MakePage(*doc);
        EXPECT_THAT(page, HasSubstr(">words<"));
        EXPECT_THAT(page, Not(HasSubstr("color:transparent")));
        const std::string red =
            Python("out(str(read(data).convert('RGB').getpixel((5, 5))[0]).encode())", Read("images/bg001.jpg"));
        EXPECT_EQ(std::stoi(red) < 128, is_pdfx) << "yellow over cyan";
    }
}

TEST_F(Pdf2HtmlTest, LeavesOutWhatIsHiddenOrBroken) {
    const std::string page =
        MakePage(*MakeTextDoc({"BT /F 10 Tf 10 100 Td 7 Tr (CLIP) Tj 0 Tr /Missing gs (ONE) Tj 900 0 Td (OUTSIDE) Tj "
                               "-900 0 Td 4 Tr (TWO) Tj ET"}));
    EXPECT_THAT(page,
                testing::AllOf(HasSubstr("ONE"), HasSubstr("TWO"), Not(HasSubstr("CLIP")), Not(HasSubstr("OUTSIDE"))));
}

TEST_F(Pdf2HtmlTest, NotesWhatIsMissing) {
    const auto doc =
        MakeTextDoc({"BT /F 10 Tf 10 100 Td (ONE) Tj ET BI /W 9 /H 9 ID xEI Q BT /F 10 Tf 10 50 Td (TWO) Tj ET"});
    EXPECT_THAT(MakePage(*doc), testing::AllOf(HasSubstr("ONE"), HasSubstr("TWO")));
    const auto notes = SDF::GetDamageNotes(doc->GetSDFDoc());
    ASSERT_EQ(notes.size(), 1u);
    EXPECT_EQ(notes[0].page, 1);
}

TEST_F(Pdf2HtmlTest, NotesContentThatIsCutShort) {
    const std::string packed = AsText(Filters::FlateCompress(AsBytes(Lines("ONE") + std::string(9000, ' '))));
    const auto doc = MakeDoc({"/Type /Catalog /Pages 2 0 R", "/Type /Pages /Count 1 /Kids [3 0 R]",
                              "/Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Contents 4 0 R",
                              Stream("/Filter /FlateDecode", packed.substr(0, packed.size() - 9))});
    MakePage(*doc);
    const auto notes = SDF::GetDamageNotes(doc->GetSDFDoc());
    ASSERT_FALSE(notes.empty());
    EXPECT_EQ(notes[0].page, 1);
    EXPECT_THAT(notes[0].message, HasSubstr("cut short"));
}

TEST_F(Pdf2HtmlTest, ShowsWhatThePageShowsOfFieldsAndComments) {
    const std::string look = Stream("/Subtype /Form /BBox [0 0 90 20] /Resources <</Font <</F 7 0 R>>>>",
                                    "BT /F 9 Tf 2 5 Td (answer) Tj ET");
    const std::string picture = Stream("/Subtype /Form /BBox [0 0 9 9]", "0 0 9 9 re f");
    const struct {
        const char *what, *annot;
        bool is_shown;
    } cases[] = {
        {"a field",                    "/Subtype /Widget /FT /Tx /T (a)",                    true },
        {"a comment",                  "/Subtype /Stamp",                                    true },
        {"a link",                     "/Subtype /Link /A <</S /URI /URI (http://a.test)>>", true },
        {"a hidden comment",           "/Subtype /Stamp /F 2",                               false},
        {"one for paper",              "/Subtype /Stamp /F 36",                              false},
        {"one in a layer that is off", "/Subtype /Stamp /OC 8 0 R",                          false},
        {"the window of a note",       "/Subtype /Popup",                                    false},
    };
    SDF::ObjSet objects;
    SDF::Obj* reflow = objects.CreateDict();
    reflow->PutBool("REFLOW", true);
    for (const auto& c : cases) {
        auto file = OnePage("BT /F 9 Tf 9 80 Td (question) Tj ET", "/Font <</F 7 0 R>>",
                            {"/Rect [5 40 95 60] /AP <</N 6 0 R>> "s + c.annot, look,
                             "/Type /Font /Subtype /Type1 /BaseFont /Courier", "/Type /OCG /Name (off)"},
                            "/Annots [5 0 R]");
        file[0] += " /OCProperties <</OCGs [8 0 R] /D <</OFF [8 0 R]>>>>";
        const auto doc = MakeDoc(file);
        EXPECT_EQ(MakePage(*doc, {.external_links = true}).find("answer") != std::string::npos, c.is_shown) << c.what;
        Convert::ToHtml(*doc, UString::FromUtf8(m_folder / "out"), reflow);
        EXPECT_EQ(Read(".html").find("answer") != std::string::npos, c.is_shown) << c.what << ", reflowed";
        EXPECT_TRUE(SDF::GetDamageNotes(doc->GetSDFDoc()).size() == (c.what == "a link"s ? 1u : 0u)) << c.what;
        EXPECT_FALSE(doc->IsModified());
    }
}

TEST_F(Pdf2HtmlTest, ShowsCommentsOnEachPageThatSharesTheirList) {
    const std::string page = "/Type /Page /Parent 2 0 R /MediaBox [0 0 100 100] /Annots 5 0 R";
    const auto doc = MakeDoc({"/Pages 2 0 R", "/Type /Pages /Kids [3 0 R 4 0 R] /Count 2", page, page, "[6 0 R]",
                              "/Subtype /Stamp /Rect [5 40 95 60] /AP <</N 7 0 R>>",
                              Stream("/Subtype /Form /BBox [0 0 90 20] /Resources <</Font <</F 8 0 R>>>>",
                                     "BT /F 9 Tf 2 5 Td (answer) Tj ET"),
                              "/Type /Font /Subtype /Type1 /BaseFont /Courier"});
    EXPECT_THAT(MakePage(*doc), HasSubstr("answer"));
    EXPECT_THAT(Read("page002.xhtml"), HasSubstr("answer"));
    SDF::ObjSet objects;
    SDF::Obj* reflow = objects.CreateDict();
    reflow->PutBool("REFLOW", true);
    Convert::ToHtml(*doc, UString::FromUtf8(m_folder / "out"), reflow);
    EXPECT_THAT(Read(".html"), testing::ContainsRegex("answer(.|\n)*answer"));
}

TEST_F(Pdf2HtmlTest, WordsStayUnderOpaqueHighlights) {
    const auto doc = MakeDoc(OnePage("BT /F 9 Tf 9 80 Td (important) Tj ET", "/Font <</F 7 0 R>>",
                                     {"/Subtype /Highlight /Rect [5 75 95 90] /AP <</N 6 0 R>>",
                                      Stream("/Subtype /Form /BBox [5 75 95 90]", "1 1 0 rg 5 75 90 15 re f"),
                                      "/Type /Font /Subtype /Type1 /BaseFont /Courier"},
                                     "/Annots [5 0 R]"));
    SDF::ObjSet objects;
    SDF::Obj* options = objects.CreateDict();
    options->PutBool("REFLOW", true);
    Convert::ToHtml(*doc, UString::FromUtf8(m_folder / "out"), options);
    EXPECT_THAT(Read(".html"), HasSubstr("important"));
    MakePage(*doc, {.images = {.prefers_jpeg = false}});
    const std::string darkest =
        Python("out(str(read(data).convert('L').getextrema()[0]).encode())", Read("images/bg001.png"));
    EXPECT_LT(std::stoi(darkest), 60) << "the picture shows the words through the highlight";
}

TEST_F(Pdf2HtmlTest, CoveredWordsStayHiddenOnTurnedPages) {
    for (const char* turn : {"/Rotate 90", "/Rotate 180", "/Rotate 270"}) {
        const std::string page = MakePage(
            *MakeTextDoc({"BT /F 9 Tf 10 100 Td (one) Tj 200 0 Td (two) Tj ET 1 0 0 rg 0 95 300 20 re f"}, turn));
        EXPECT_THAT(page, testing::AllOf(HasSubstr(">two<"), Not(HasSubstr("color:black")))) << turn;
    }
}

TEST_F(Pdf2HtmlTest, WordsThatAreCutOffStayHiddenOnPagesOfTextAlone) {
    const std::string words = "BT /F 9 Tf 9 80 Td (seen) Tj 0 -70 Td (cut) Tj ET";
    const struct {
        const char *what, *content, *box;
    } cases[] = {
        {"by a path",       "0 50 100 50 re W n /Fm Do", "0 0 100 100" },
        {"by a form's box", "/Fm Do",                    "0 50 100 100"},
    };
    for (const auto& c : cases) {
        const std::string fonts = "/Font <</F 6 0 R>>";
        const auto doc =
            MakeDoc(OnePage(c.content, fonts + " /XObject <</Fm 5 0 R>>",
                            {Stream("/Subtype /Form /BBox ["s + c.box + "] /Resources <<" + fonts + ">>", words),
                             "/Type /Font /Subtype /Type1 /BaseFont /Courier"}));
        EXPECT_THAT(MakePage(*doc), testing::ContainsRegex("transparent[^>]*>cut")) << c.what;
    }
    EXPECT_THAT(MakePage(*MakeTextDoc({"BT /F 9 Tf 7 Tr 9 80 Td (o) Tj ET BT 0 Tr 9 10 Td (cut) Tj ET"})),
                testing::ContainsRegex("transparent[^>]*>cut"))
        << "by letters";
    EXPECT_THAT(MakePage(*MakeTextDoc({"q BT /F 9 Tf 7 Tr 9 80 Td (o) Tj Q BT /F 9 Tf 9 10 Td (seen) Tj ET"})),
                testing::Not(testing::ContainsRegex("transparent[^>]*>seen")))
        << "by letters that never cut";
    EXPECT_THAT(MakePage(*MakeTextDoc({"BT /F 9 Tf 7 Tr 9 80 Td ( ) Tj ET BT 0 Tr 9 10 Td (seen) Tj ET"})),
                testing::Not(testing::HasSubstr("transparent")))
        << "by blanks";
}

TEST_F(Pdf2HtmlTest, DrawnTicksAreAnswersInReflowedPages) {
    const auto doc = MakeDoc(FormPage({"/FT /Btn /Subtype /Widget /T (a) /Rect [5 40 15 50] /V /Yes /AS /Yes",
                                       "/FT /Btn /Subtype /Widget /T (b) /Rect [5 20 15 30] /V /Off /AS /Off"},
                                      "", 2));
    SDF::ObjSet objects;
    SDF::Obj* options = objects.CreateDict();
    options->PutBool("REFLOW", true);
    Convert::ToHtml(*doc, UString::FromUtf8(m_folder / "out"), options);
    const std::string page = Read(".html");
    EXPECT_THAT(page, HasSubstr("\u2714"));
    EXPECT_EQ(page.find("\u2714"), page.rfind("\u2714")) << "only one is ticked";
}

TEST_F(Pdf2HtmlTest, OutlinesOfLettersAreAsWideAsThePageHasThem) {
    for (const char* text :
         {"BT 2 Tr 1 w /F 12 Tf 10 100 Td (H) Tj ET", "BT 2 Tr 1 w /F 1 Tf 12 0 0 12 10 100 Tm (H) Tj ET",
          "2 0 0 2 0 0 cm BT 2 Tr 0.5 w /F 6 Tf 5 50 Td (H) Tj ET"})
        EXPECT_THAT(MakePage(*MakeTextDoc({text})), HasSubstr("-webkit-text-stroke:64px")) << text;
}

/// The text of a page without its markup, as browsers copy it.
std::string GetCopiedText(const std::string& page) {
    std::string text;
    bool is_markup = false;
    for (const char c : page.substr(page.find("<div id=\"TextContainer"))) {
        is_markup |= c == '<';
        if (!is_markup)
            text += c;
        is_markup &= c != '>';
    }
    return text;
}

TEST_F(Pdf2HtmlTest, CopiedTextHasTheBlanksAndLinesThatThePageShowsAsGaps) {
    constexpr struct {
        const char *what, *content, *text;
    } cases[] = {
        {"kerning within words, gaps between them", "[(do) -28 (es) -333 (not)] TJ",                        "does not"},
        {"an element for each word",                "(one) Tj ET BT /F 10 Tf 40 100 Td (two) Tj",           "one two" },
        {"a blank of the page's own",               "[(one ) -300 (two)] TJ",                               "one two" },
        {"a narrow blank",                          "-5 Tw (one) Tj ( two) Tj",                             "one two" },
        {"lines",                                   "(one) Tj 0 -12 Td (two) Tj",                           "one\ntwo"},
        {"a raised number",                         "(x) Tj 4 Ts /F 6 Tf (2) Tj",                           "x2"      },
        {"a small raised number in a word",         "(m) Tj 5 Ts /F 5 Tf (3) Tj 0 Ts /F 10 Tf (/s) Tj",     "m3/s"    },
        {"a small line above a large one",          "/F 5 Tf (day) Tj 0 -10 Td /F 16 Tf (sum) Tj",          "day\nsum"},
        {"letters set from right to left",          "(c) Tj -6 0 Td (b) Tj -6 0 Td (a) Tj -14 0 Td (d) Tj", "cba d"   },
    };
    for (const auto& c : cases) {
        const auto doc = MakeTextDoc({"BT /F 10 Tf 20 100 Td "s + c.content + " ET"});
        for (const bool simplify_text : {false, true})
            EXPECT_EQ(GetCopiedText(MakePage(*doc, {.simplify_text = simplify_text})), c.text)
                << c.what << ", " << simplify_text;
    }
}

TEST_F(Pdf2HtmlTest, WordsThatKerningCutsUpAreOneElement) {
    EXPECT_THAT(MakePage(*MakeTextDoc({"BT /F 10 Tf 20 100 Td 1 Ts (Rai) Tj (sed) Tj ET"})), HasSubstr(">Raised<"));
    EXPECT_THAT(MakePage(*MakeTextDoc({"BT /F 10 Tf 20 100 Td [(endorsemen) 28 (t)] TJ ET"})),
                HasSubstr("endorsemen<span style=\"margin-left:-17.9px;\">t</span></span>"));
}

TEST_F(Pdf2HtmlTest, JoinsTheRunsOfALine) {
    const std::string page =
        MakePage(*MakeTextDoc({"BT /F 12 Tf 10 100 Td [(AAAA) -250 (BBBB)] TJ ET"}), {.simplify_text = true});
    EXPECT_THAT(page, HasSubstr("AAAA<span class=\"s0\"> </span><span style=\"letter-spacing:"));
}

TEST_F(Pdf2HtmlTest, LinksPagesAndAddressesAndLeavesTheDocumentAlone) {
    const auto doc = MakeTextDoc({Lines("see www.example.com"), Lines("two")},
                                 "/Annots [<< /Subtype /Link /Rect [10 20 110 40] /Dest [1 /Fit] >>]");
    const std::string page = MakePage(*doc, {.external_links = true, .internal_links = true});
    EXPECT_THAT(page, HasSubstr("<a class=\"vnx_link\" href=\"page002.xhtml\" "
                                "style=\"left:10.0px;bottom:20.0px;width:100.0px;height:20.0px;\"/>"));
    EXPECT_THAT(page, HasSubstr("href=\"http://www.example.com\""));
    EXPECT_THAT(MakePage(*doc), Not(HasSubstr("AnnotContainer")));
    EXPECT_EQ(doc->GetPage(1).GetNumAnnots(), 1u);
    EXPECT_FALSE(doc->IsModified());
}

TEST_F(Pdf2HtmlTest, LeavesOutLinksInLayersThatAreOff) {
    auto objects = OnePage("", "", {"/Type /OCG", "/Type /OCG"},
                           "/Annots [<</Subtype /Link /Rect [1 1 9 9] /OC 5 0 R /A <</S /URI /URI (http://off.org)>>>> "
                           "<</Subtype /Link /Rect [1 1 9 9] /OC 6 0 R /A <</S /URI /URI (http://on.org)>>>>]");
    objects[0] += " /OCProperties <</OCGs [5 0 R 6 0 R] /D <</OFF [5 0 R]>>>>";
    EXPECT_THAT(MakePage(*MakeDoc(objects), {.external_links = true}),
                testing::AllOf(HasSubstr("http://on.org"), Not(HasSubstr("http://off.org"))));
}

TEST_F(Pdf2HtmlTest, WritesAnIndex) {
    const auto doc = MakeTextDoc({"", ""}, "/Rotate 90 /CropBox [0 0 100 200]");
    doc->GetDocInfo().SetTitle(u"A&B 😀");
    pdf2html::WebPageConverter converter(*doc, UString::FromUtf8(m_folder / "out"), {});
    converter.SetWritesIndex(true);
    converter.Convert();
    EXPECT_FALSE(Exists("css/FontSrc.css")) << "there is no text";
    const std::string index = Read("container.xml");
    EXPECT_THAT(index, HasSubstr("<title>A&amp;B &#x1F600;</title>"));
    EXPECT_THAT(index, HasSubstr("<page id=\"2\" href=\"page002.xhtml\" width=\"200.00\" height=\"100.00\">"));
}

TEST_F(Pdf2HtmlTest, PagesSayTheLanguageOfTheirDocument) {
    const auto doc = MakeTextDoc({Lines("one")});
    const std::pair<const char*, const char*> cases[] = {
        {"ja",                "<html xml:lang=\"ja\" lang=\"ja\" xmlns=\""},
        {"",                  "<html xmlns=\""                            },
        {"\"German, I think", "<html xmlns=\""                            },
    };
    for (const auto& [language, start] : cases) {
        doc->GetRoot()->PutString("Lang", language);
        EXPECT_THAT(MakePage(*doc), HasSubstr(start));
        Convert::ToHtml(*doc, UString::FromUtf8(m_folder / "out"), {.reflow = true});
        EXPECT_THAT(Read(".html"), HasSubstr(start));
    }
}

TEST_F(Pdf2HtmlTest, MakesABook) {
    const auto doc = MakeTextDoc({Lines("one"), Lines("two")}, "/MediaBox [0 0 300 400]");
    doc->AddRootBookmark(Bookmark::Create(*doc, u" "));
    doc->GetFirstBookmark().SetAction(Action::CreateGoto(Destination::CreateFit(doc->GetPage(2))));
    doc->GetFirstBookmark().AddChild(u"leads nowhere");
    Bookmark heading = Bookmark::Create(*doc, u"Heading");
    doc->AddRootBookmark(heading);
    heading.AddChild(u"First").SetAction(Action::CreateGoto(Destination::CreateFit(doc->GetPage(1))));
    doc->GetRoot()->PutString("Lang", "de_CH");
    doc->GetViewPrefs().SetDirection(/*left_to_right=*/false);
    doc->GetDocInfo().SetTitle(u"\1 ");
    doc->GetDocInfo().SetAuthor(u" ");
    const std::string path = m_folder / "a.epub";
    Convert::ToEpub(*doc, UString::FromUtf8(m_folder / "a"));

    const auto get = [&](const char* name) { return RunProgram({"unzip", "-p", path, name}).output; };
    EXPECT_EQ(RunProgram({"unzip", "-tq", path}).status, 0);
    EXPECT_EQ(ReadFile(path).substr(30, 28), "mimetypeapplication/epub+zip");
    EXPECT_THAT(get("OEBPS/nav.xhtml"), HasSubstr("<a href=\"page002.xhtml\">_</a>\n\t\t\t\t</li>"));
    EXPECT_THAT(get("OEBPS/nav.xhtml"), HasSubstr("<span>Heading</span>\n\t\t\t\t\t<ol>"));
    EXPECT_THAT(get("OEBPS/package.opf"), HasSubstr("<dc:language>de-CH</dc:language>"));
    EXPECT_THAT(get("OEBPS/package.opf"), HasSubstr("<spine page-progression-direction=\"rtl\">"));
    EXPECT_THAT(get("OEBPS/package.opf"), HasSubstr("<dc:title>a</dc:title>"));
    EXPECT_THAT(get("OEBPS/package.opf"), Not(HasSubstr("dc:creator"))) << "readers refuse an empty one";
    EXPECT_THAT(get("OEBPS/page002.xhtml"), HasSubstr("two"));
    for (const char* page : {"OEBPS/nav.xhtml", "OEBPS/cover.xhtml", "OEBPS/page002.xhtml"})
        EXPECT_THAT(get(page), HasSubstr("<html xml:lang=\"de-CH\" lang=\"de-CH\"")) << page;
}

TEST_F(Pdf2HtmlTest, AFullDiskLeavesTheOldBookWhole) {
    const auto doc = MakeTextDoc({Lines("one")});
    const std::string path = m_folder.Write("a.epub", "old");
    const FullDisk disk(1000);
    EXPECT_THROW(Convert::ToEpub(*doc, UString::FromUtf8(path)), Common::IOException);
    EXPECT_THROW(Convert::ToHtml(*doc, UString::FromUtf8(m_folder / "out")), Common::IOException);
    EXPECT_EQ(ReadFile(path), "old");
}

TEST_F(Pdf2HtmlTest, RefusesWhatItCantUse) {
    const auto doc = MakeTextDoc({""});
    SDF::ObjSet objects;
    const auto convert = [&](const char* key, double value) {
        SDF::Obj* options = objects.CreateDict();
        options->PutNumber(key, value);
        Convert::ToHtml(*doc, UString::FromUtf8(m_folder / "out"), options);
    };
    EXPECT_FAILS(Convert::ToHtml(*std::make_unique<PDFDoc>(), UString::FromUtf8(m_folder / "out")), "There is no page");
    EXPECT_FAILS(convert("JPEG_QUALITY", 101), "Range is 0..100");
    EXPECT_FAILS(convert("DPI", -1), "Invalid resolution");
    EXPECT_FAILS(convert("SCALE", 0), "Invalid scale");
    EXPECT_FAILS(Convert::ToHtml(*doc, UString::FromUtf8(m_folder.Write("file", "")), nullptr),
                 "Could not create directory");
}

}  // namespace
}  // namespace vnx::PDF
