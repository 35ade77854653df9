#include <cmath>

#include "PDF/Action.h"
#include "PDF/Annots/Link.h"
#include "PDF/Bookmark.h"
#include "PDF/Destination.h"
#include "PDF/PDFDocInfo.h"
#include "Support/Bytes.h"
#include "Support/DocChecks.h"
#include "Support/MakeXps.h"
#include "XPS2PDF/LinkCollector.h"
#include "XPS2PDF/XPS2PDFConverter.h"

namespace vnx::xps2pdf {
namespace {

using namespace vnx::Test;

const std::string xps = "http://schemas.microsoft.com/xps/2005/06";

std::string Describe(const PDF::Action& action) {
    if (!action.IsValid())
        return "nowhere";
    if (action.GetType() == PDF::Action::e_URI)
        return action.GetSDFObj()->FindObj("URI")->GetAsPDFText().ConvertToUtf8();
    const PDF::Destination dest = action.GetDest();
    const std::string page = std::to_string(dest.GetPage().GetIndex());
    return dest.GetFitType() == PDF::Destination::e_Fit ? "page " + page : "place on " + page;
}

/// All links of a page with their areas, in points.
std::vector<std::string> GetLinks(const PDF::Page& page) {
    std::vector<std::string> links;
    for (size_t i = 0; i < page.GetNumAnnots(); ++i) {
        const PDF::Annots::Link link(page.GetAnnot(i));
        const PDF::Rect area = link.GetRect();
        std::string text = Describe(link.GetAction()) + " from";
        for (const double edge : {area.x1, area.y1, area.x2, area.y2})
            text += " " + std::to_string(std::lround(edge));
        links.push_back(text);
    }
    return links;
}

std::string Outline(PDF::Bookmark bookmark) {
    std::string outline;
    for (; bookmark.IsValid(); bookmark = bookmark.GetNext())
        outline += bookmark.GetTitle().ConvertToUtf8() + "=" + Describe(bookmark.GetAction()) + "(" +
                   Outline(bookmark.GetFirstChild()) + ")";
    return outline;
}

std::string Square(const std::string& attributes, int x = 0) {
    return "<Path Fill='#000000' Data='M" + std::to_string(x) + ",0 h20 v20 h-20 z' " + attributes + "/>";
}

std::string Link(const std::string& uri) { return Square("FixedPage.NavigateUri='" + uri + "'"); }

/// Two fixed documents, of two pages and one, which both have a place called "Intro".
std::string MakeLinkedXps() {
    const std::string relationships =
        "<Relationships xmlns='http://schemas.openxmlformats.org/package/2006/relationships'><Relationship Id='1' ";
    std::string outline =
        "<DocumentStructure xmlns='" + xps + "/documentstructure'><DocumentStructure.Outline>" + "<DocumentOutline>";
    for (const char* entry : {"'2' Description='deep' OutlineTarget='/1.fdoc#Intro'", "'1' Description='A'",
                              "'3' Description='B' OutlineTarget='/2.fdoc#Intro'", "'2' Description='C'"})
        outline += std::string("<OutlineEntry OutlineLevel=") + entry + "/>";
    return MakeXps(
        {
            Link("http://host/a?b=1&amp;c#2") + Link("2.fdoc#Intro") + Link("1.fdoc#2") + Link("1.fdoc#lost") +
                "<Canvas FixedPage.NavigateUri='1.fdoc#Intro'>" + Square("") + Square("Opacity='0.5'", 40) +
                "<Path FixedPage.NavigateUri='#x' Data='M0,0 h99 v99 z'/></Canvas>",
            Square("Name='Intro'"), Square("Name='Intro'")
    },
        {{"/1.fdoc", "<FixedDocument xmlns='" + xps +
                         "'><PageContent Source='1.fpage'/><PageContent Source='2.fpage'><PageContent.LinkTargets>"
                         "<LinkTarget Name='Intro'/></PageContent.LinkTargets></PageContent></FixedDocument>"},
         {"/2.fdoc", "<FixedDocument xmlns='" + xps +
                         "'><PageContent Source='3.fpage'><PageContent.LinkTargets><LinkTarget Name='Intro'/>"
                         "</PageContent.LinkTargets></PageContent></FixedDocument>"},
         {"/1.fdseq", "<FixedDocumentSequence xmlns='" + xps +
                          "'><DocumentReference Source='1.fdoc'/><DocumentReference Source='2.fdoc'/>"
                          "</FixedDocumentSequence>"},
         {"/_rels/1.fdoc.rels",
          relationships + "Type='" + xps + "/documentstructure' Target='/1.struct'/></Relationships>"},
         {"/1.struct", outline + "</DocumentOutline></DocumentStructure.Outline></DocumentStructure>"}});
}

TEST(LinkCollector, LeadsToTheRightPagesOfADocumentThatHadSome) {
    const auto doc = MakeNumberedPages("old", 5);
    PDF::PDFDocInfo(doc->GetTrailer()).SetTitle(u"kept");
    for (int i = 0; i < 2; ++i) {
        xps::Package package(Input(MakeLinkedXps()));
        XPS2PDFConverter::Convert(*doc, package);
    }
    ASSERT_EQ(doc->GetPageCount(), 11);
    EXPECT_EQ(doc->GetDocInfo().GetTitle(), u"kept");
    EXPECT_THAT(GetLinks(doc->GetPage(6)),
                testing::ElementsAre("http://host/a?b=1&c#2 from 0 60 15 75", "place on 8 from 0 60 15 75",
                                     "page 7 from 0 60 15 75", "place on 7 from 0 1 74 75"));
    EXPECT_EQ(GetLinks(doc->GetPage(9))[1], "place on 11 from 0 60 15 75");
    const auto outline = [](const char* first, const char* second) {
        return std::string("deep=place on ") + first + "()A=nowhere(B=place on " + second + "()C=nowhere())";
    };
    EXPECT_EQ(Outline(doc->GetFirstBookmark()), outline("7", "8") + outline("10", "11"));
}

TEST(LinkCollector, FollowsBookmarksToTheWebAndToPlacesThatNoListNames) {
    const std::string relationships =
        "<Relationships xmlns='http://schemas.openxmlformats.org/package/2006/relationships'><Relationship Id='1' ";
    std::string outline =
        "<DocumentStructure xmlns='" + xps + "/documentstructure'><DocumentStructure.Outline><DocumentOutline>";
    for (const char* target : {"http://host/a#b", "1.fdoc#Place", "1.fdoc#lost"})
        outline += std::string("<OutlineEntry Description='x' OutlineTarget='") + target + "'/>";
    xps::Package package(Input(MakeXps(
        {
            Square(""), Square("Name='Place'")
    },
        {{"/_rels/1.fdoc.rels",
          relationships + "Type='" + xps + "/documentstructure' Target='/1.struct'/></Relationships>"},
         {"/1.struct", outline + "</DocumentOutline></DocumentStructure.Outline></DocumentStructure>"}})));
    PDF::PDFDoc doc;
    XPS2PDFConverter::Convert(doc, package);
    EXPECT_EQ(Outline(doc.GetFirstBookmark()), "x=http://host/a#b()x=place on 2()x=nowhere()");
}

TEST(LinkCollector, WaitsForPagesThatAreStillToCome) {
    PDF::PDFDoc doc;
    xps::Package package(Input(MakeLinkedXps()));
    XPS2PDFConverter converter(doc, package);
    const PDF::Page first = converter.ConvertPage(package.GetPages()[0], 1);
    doc.PagePushBack(first);
    converter.CreateLinks();
    EXPECT_EQ(first.GetNumAnnots(), 1);
    doc.PagePushBack(converter.ConvertPage(package.GetPages()[1], 2));
    doc.PagePushBack(converter.ConvertPage(package.GetPages()[2], 3));
    converter.Finish();
    EXPECT_EQ(first.GetNumAnnots(), 4);
}

TEST(LinkCollector, TakesOverWhatThePackageSaysOfItself) {
    xps::CoreProperties properties;
    properties.title = "Bericht";
    properties.creator = "Ü";
    properties.created = "2014-05-06T07:08:09Z";
    PDF::PDFDoc doc;
    doc.GetDocInfo().SetTitle(u"mine");
    SetDocumentInfo(doc, properties);
    EXPECT_EQ(doc.GetDocInfo().GetTitle(), u"mine");
    EXPECT_EQ(doc.GetDocInfo().GetAuthor(), u"Ü");
    EXPECT_EQ(Syntax(doc.GetDocInfo().GetEntry("CreationDate")), "(D:20140506070809Z00'00')");
}

}  // namespace
}  // namespace vnx::xps2pdf
