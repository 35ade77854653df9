/*
 * Puts packages together from named parts and checks what Package makes of them: content types,
 * joined pieces, the list of pages, link targets, the outline and shared dictionaries. Page
 * numbers count from 1 through all documents, and 0 means that nothing was found. Faults in the
 * parts are left in on purpose, since a package has to give what is still readable and note the
 * rest. Core properties are written and read back on their own, without a package.
 */
#include "Support/Bytes.h"
#include "Support/Expect.h"
#include "Support/MakeXps.h"
#include "XPS/Package.h"

namespace vnx::xps {
namespace {

using testing::ElementsAre;

// The relationship types below are made from these addresses too, by adding a suffix such as
// /fixedrepresentation.
const std::string xps = "http://schemas.microsoft.com/xps/2005/06";
const std::string open_xps = "http://schemas.openxps.org/oxps/v1.0";
const std::string relationships = "http://schemas.openxmlformats.org/package/2006/relationships";

std::string ReadPart(const Package& package, const std::string& name) {
    // A missing part gives no stream, and "(none)" tells it from an empty one.
    const auto part = package.GetPartStream(name);
    return part ? vnx::Test::AsText(Filters::ReadAll(*part)) : "(none)";
}

std::string Relationships(const std::string& content) {
    return "<Relationships xmlns='" + relationships + "'>" + content + "</Relationships>";
}

TEST(Package, FindsPartsAndWhatTheyAre) {
    // Names and extensions are compared without regard to case. So FPAGE and fpage are the same
    // default, of which the first counts, and an override goes before a default: /A/1.fpage is
    // special, /x/2.Fpage is page.
    Package package(vnx::Test::Input(vnx::Test::MakePackage({
        {"/[Content_Types].xml",
         "<Types xmlns='http://schemas.openxmlformats.org/package/2006/content-types'>"
         "<Default Extension='FPAGE' ContentType='page'/><Default Extension='fpage' ContentType='second'/>"
         "<Override PartName='/a/1.fpage' ContentType='special'/><Override PartName='/x'/></Types>"},
        {"/A.xml/[0].piece",      "one "                                                           },
        {"/A.xml/[1].piece",      "two "                                                           },
        {"/A.xml/[2].last.piece", "three"                                                          },
        {"/b.xml/[0].last.piece", "alone"                                                          },
        {"/Ü.xml",               "umlaut"                                                         },
    })));
    EXPECT_EQ(package.GetContentType("/x/2.Fpage"), "page");
    EXPECT_EQ(package.GetContentType("/A/1.fpage"), "special");
    // The override has no content type, which reads as an empty one.
    EXPECT_EQ(package.GetContentType("/x"), "");
    // The pieces are joined in the order of their numbers, under the name that the folder gives
    // them.
    EXPECT_EQ(ReadPart(package, "/a.XML"), "one two three");
    EXPECT_EQ(ReadPart(package, "/b.xml"), "alone");
    EXPECT_EQ(ReadPart(package, "/c.xml"), "(none)");
    // The range counts the pieces, not the part as a whole.
    EXPECT_EQ(package.GetPartRange("/a.xml").size(), 3);
    // There is no document sequence in here, and that is an error rather than an empty list.
    EXPECT_FAILS(package.GetPages(), "Unable to read the document.");
}

TEST(Package, ListsThePagesOfAllDocumentsWithTheirTargets) {
    // The first target is relative to /x/y.struct, so it leads to /2.fdoc. The later entries lack
    // a level or a description, or point to a place that can't be found as it is written.
    const std::string outline = "<DocumentStructure xmlns='" + xps +
                                "/documentstructure'><DocumentStructure.Outline>"
                                "<DocumentOutline xml:lang='en'><OutlineEntry OutlineLevel='1' Description='R&amp;D' "
                                "OutlineTarget='../2.fdoc#Intro'/><OutlineEntry OutlineTarget='/s.fdseq#3' "
                                "OutlineLevel='2' Description='3'/><OutlineEntry "
                                "OutlineTarget='/2.fdoc#?'/><OutlineEntry OutlineTarget='/lost/2.fdoc#Intro'/>"
                                "</DocumentOutline></DocumentStructure.Outline></DocumentStructure>";
    // Real packages mix the addresses of XPS and OpenXPS, and name two starts.
    Package package(vnx::Test::Input(vnx::Test::MakePackage({
        {"/_rels/.rels",       Relationships("<Relationship Id='1' Target='s.fdseq' Type='" + open_xps +
                                       "/fixedrepresentation'/><Relationship Id='2' Target='t.fdseq' Type='" +
                                       open_xps + "/fixedrepresentation'/>")                   },
        {"/s.fdseq",
         "<FixedDocumentSequence xmlns='" + xps +
             "'><DocumentReference Source='1.fdoc'/><DocumentReference/><DocumentReference Source='2.fdoc'/>"
             "<DocumentReference Source='/x/../1.FDOC'/><DocumentReference Source='lost.fdoc'/>"
             "</FixedDocumentSequence>"                                                                                },
        {"/1.fdoc",            "<FixedDocument xmlns='" + xps +
                        "'><PageContent Source='a' Width='816.5'/><PageContent/><PageContent "
                        "Source='/A'/></FixedDocument>"                                             },
        {"/2.fdoc",            "<FixedDocument xmlns='" + xps +
                        "'><PageContent Source='b'><PageContent.LinkTargets><LinkTarget Name='Intro'/><LinkTarget/>"
                        "</PageContent.LinkTargets></PageContent><PageContent Source='c'/></broken>"},
        {"/_rels/2.fdoc.rels", Relationships("<Relationship Id='1'/><Relationship Id='1' Target='x/y.struct' Type='" +
                                             open_xps + "/documentstructure'/>")         },
        {"/x/y.struct",        outline                                                                                 },
    })));
    std::vector<std::string> pages;
    for (const PageContent& page : package.GetPages())
        pages.push_back(page.document + page.source);
    // /A is the same page as /a, so it isn't listed again.
    EXPECT_THAT(pages, ElementsAre("/1.fdoc/a", "/2.fdoc/b", "/2.fdoc/c"));
    EXPECT_EQ(package.GetPages()[0].width, 816.5);
    EXPECT_EQ(package.FindPage("/b"), 2);
    // A name is looked up in its own document: Intro belongs to page b of /2.fdoc, and /1.fdoc
    // doesn't have it.
    EXPECT_EQ(package.FindTarget("/2.FDOC", "Intro"), 2);
    EXPECT_EQ(package.FindTarget("/1.fdoc", "Intro"), 0);
    // A number counts from the start of the part that is named. The second page of /2.fdoc is page
    // 3 of the package, while the second page of the whole sequence is page 2.
    EXPECT_EQ(package.FindTarget("/2.fdoc", "2"), 3);
    EXPECT_EQ(package.FindTarget("/s.fdseq", "2"), 2);

    std::vector<std::string> entries;
    for (const OutlineEntry& entry : package.GetDocumentStructure().outline)
        entries.push_back(std::to_string(entry.level) + entry.description + std::to_string(entry.page_number));
    // Level, description and page stand side by side: "233" is level 2, description 3, page 3. A
    // missing level counts as 1. The target "?" gives page 0, but Intro in the unlisted
    // /lost/2.fdoc still leads to page 2.
    EXPECT_THAT(entries, ElementsAre("1R&D2", "233", "10", "12"));

    std::vector<std::string> notes;
    for (const SDF::DamageNote& note : package.TakeNotes())
        notes.push_back(note.ToString());
    // The sequence is noted first, then the documents. The relationships of /2.fdoc come last, as
    // they are needed only for the document structure. Their faulty entry doesn't keep the next
    // one from being used, though both have the same Id.
    EXPECT_THAT(notes, ElementsAre("/s.fdseq: DocumentRefernce missing required attribute Source.",
                                   "/s.fdseq: The document is listed more than once: it counts at its first place.",
                                   "/1.fdoc: PageContent missing required attribute Source.",
                                   "/1.fdoc: A page is listed more than once: it counts at its first place.",
                                   "/2.fdoc: XML Parsing error", "/lost.fdoc: The document has no such part.",
                                   "/_rels/2.fdoc.rels: PackageRelationships: target attribute is not defined"));
}

TEST(Package, FindsItsStartThoughNoRelationshipLeadsThere) {
    // The relationships break off inside a tag, so they can't name the start, and both pages have
    // to be found without them.
    Package package(vnx::Test::Input(vnx::Test::MakeXps(
        {
            "", ""
    },
        {{"/_rels/.rels", "<broken"}})));
    EXPECT_EQ(package.GetPages().size(), 2);
}

TEST(Package, ReadsDictionariesOnceAndNeverInCircles) {
    // Every dictionary made here names /b.dict as its source, so /b.dict leads to itself.
    const auto make_dictionary = [](const std::string& content) {
        return "<ResourceDictionary xmlns='" + xps + "' xmlns:x='" + xps +
               "/resourcedictionary-key' Source='/b.dict'>" + content + "</ResourceDictionary>";
    };
    // The second circle: this canvas stands in /a.dict and takes its resources from there, while
    // that part is still being read.
    const std::string canvas =
        "<Canvas x:Key='c'><Canvas.Resources><ResourceDictionary Source='/a.dict'/></Canvas.Resources>"
        "<Path Data='M 0,0 L 1,1' Fill='{StaticResource s}'/></Canvas>";
    Package package(vnx::Test::Input(vnx::Test::MakeXps(
        {
    },
        {{"/a.dict", make_dictionary("<SolidColorBrush x:Key='s' Color='#FF0000'/><SolidColorBrush/>" + canvas)},
         {"/b.dict", make_dictionary("")}})));
    const ResourceDictionary& dictionary = package.GetResourceDictionary("/a.dict");
    // The same address shows that the second call returns the dictionary already read. The first
    // reference has to stay valid for this.
    EXPECT_EQ(&dictionary, &package.GetResourceDictionary("/a.dict"));
    EXPECT_TRUE(dictionary.Find("s"));
    EXPECT_TRUE(dictionary.Find("c"));
    EXPECT_FALSE(dictionary.Find("x"));
    EXPECT_FAILS(package.GetResourceDictionary("/c.dict"), "Remote Resource /c.dict does not exist.");
}

TEST(CoreProperties, ReadBackAsWritten) {
    CoreProperties properties;
    // Has characters that need escaping in XML and one that takes four bytes in UTF-8.
    properties.title = "R&D \"😀\"";
    properties.creator = "<me>";
    properties.created = "2014-05-06T07:08:09Z";
    properties.content_status = "Draft";
    Filters::MemoryFilter output;
    Filters::FilterWriter writer(output);
    properties.Write(writer);
    // Without this, what the writer still holds would be missing from the output.
    writer.Flush();
    // The comparison takes in the properties that were left unset as well.
    EXPECT_EQ(CoreProperties::Read(vnx::Test::Input(vnx::Test::AsText(output.GetData()))), properties);
}

}  // namespace
}  // namespace vnx::xps
