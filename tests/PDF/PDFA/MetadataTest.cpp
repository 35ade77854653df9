#include <gtest/gtest.h>

#include "PDF/PDFA/PDFACompliance.h"
#include "SDF/Damage.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF::PDFA {
namespace {

using namespace std::string_literals;
using namespace Test;
using enum SDF::PDFA::Conformance;
using Codes = std::vector<int>;

std::string MakePacket(const std::string& properties, const std::string& id = "part='2' pdfaid:conformance='B'") {
    return "<?xpacket begin='' id='W5M0MpCehiHzreSzNTczkc9d'?><x:xmpmeta xmlns:x='adobe:ns:meta/'>"
           "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
           "<rdf:Description xmlns:pdfaid='http://www.aiim.org/pdfa/ns/id/' pdfaid:" +
           id +
           "/><rdf:Description xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:dc='http://purl.org/dc/elements/1.1/' "
           "xmlns:own='http://example.com/own/'>" +
           properties + "</rdf:Description></rdf:RDF></x:xmpmeta><?xpacket end='w'?>";
}

/// Those of the metadata's own clause.
Codes Check(const std::string& packet, const std::string& info = "", SDF::PDFA::Conformance level = e_Level2B) {
    std::vector<std::string> objects =
        OnePage("", "", {Stream("/Type /Metadata /Subtype /XML", packet), "/Title " + info});
    objects[0] += "/Metadata 5 0 R";
    const std::string file = MakeFile(objects, info.empty() ? "" : "/Info 6 0 R");
    const PDFACompliance document(false, AsBytes(file), nullptr, level);
    Codes codes;
    for (size_t i = 0; i < document.GetErrorCount(); ++i)
        if (std::to_string(document.GetError(i)).starts_with('7'))
            codes.push_back(document.GetError(i));
    return codes;
}

TEST(PDFAMetadata, PropertiesHaveTheirForms) {
    const std::string schema =
        "<e:schemas xmlns:e='http://www.aiim.org/pdfa/ns/extension/' xmlns:s='http://www.aiim.org/pdfa/ns/schema#' "
        "xmlns:p='http://www.aiim.org/pdfa/ns/property#'><rdf:Bag><rdf:li rdf:parseType='Resource'>"
        "<s:namespaceURI>http://example.com/own/</s:namespaceURI><s:schema>Own</s:schema><s:prefix>own</s:prefix>"
        "<s:property><rdf:Seq><rdf:li rdf:parseType='Resource'><p:name>A</p:name><p:valueType>Text</p:valueType>"
        "<p:category>external</p:category><p:description>D</p:description></rdf:li></rdf:Seq></s:property>"
        "</rdf:li></rdf:Bag></e:schemas>";
    // clang-format off
    const struct {
        const char* what;
        std::string properties;
        Codes expected;
    } cases[] = {
        {"a date", "<xmp:CreateDate>2020-01-02T03:04:05Z</xmp:CreateDate>", {}},
        {"no date", "<xmp:CreateDate>soon</xmp:CreateDate>", {739}},
        {"a title in one language", "<dc:title>T</dc:title>", {739}},
        {"a title in several", "<dc:title><rdf:Alt><rdf:li xml:lang='x-default'>T</rdf:li></rdf:Alt></dc:title>", {}},
        {"a property that XMP doesn't have", "<xmp:Foo>1</xmp:Foo>", {724}},
        {"one of a namespace that nobody describes", "<own:A>1</own:A>", {781}},
        {"one that is described, under other prefixes", "<own:A>1</own:A>" + schema, {7811, 7812, 7813}},
        {"another of that namespace", "<own:B>1</own:B>" + schema, {789, 7811, 7812, 7813}},
        {"no XML", "<", {723}},
    };
    // clang-format on
    for (const auto& c : cases)
        EXPECT_EQ(Check(MakePacket(c.properties)), c.expected) << c.what;
}

/// A description of one property, with the prefixes that it needs.
std::string Describe(const std::string& property,
                     const std::string& prefix = "<pdfaSchema:prefix>own</pdfaSchema:prefix>") {
    return "<pdfaExtension:schemas xmlns:pdfaExtension='http://www.aiim.org/pdfa/ns/extension/' "
           "xmlns:pdfaSchema='http://www.aiim.org/pdfa/ns/schema#' "
           "xmlns:pdfaProperty='http://www.aiim.org/pdfa/ns/property#'><rdf:Bag><rdf:li rdf:parseType='Resource'>"
           "<pdfaSchema:namespaceURI>http://example.com/own/</pdfaSchema:namespaceURI>"
           "<pdfaSchema:schema>Own</pdfaSchema:schema>" +
           prefix + "<pdfaSchema:property><rdf:Seq><rdf:li rdf:parseType='Resource'>" +
           "<pdfaProperty:name>A</pdfaProperty:name><pdfaProperty:description>D</pdfaProperty:description>" + property +
           "</rdf:li></rdf:Seq></pdfaSchema:property></rdf:li></rdf:Bag></pdfaExtension:schemas>";
}

TEST(PDFAMetadata, DescriptionsAreWholeAndTrue) {
    const std::string category = "<pdfaProperty:category>internal</pdfaProperty:category>";
    const auto typed = [&](const std::string& type) {
        return Describe(category + "<pdfaProperty:valueType>" + type + "</pdfaProperty:valueType>");
    };
    const std::string list = "<own:A><rdf:Seq><rdf:li>1</rdf:li></rdf:Seq></own:A>";
    const std::string type = "<pdfaProperty:valueType>Text</pdfaProperty:valueType>";
    const auto check = [](const std::string& properties) { return Check(MakePacket(properties)); };
    EXPECT_EQ(check("<own:A>a</own:A>" + typed("Text")), Codes{});
    EXPECT_EQ(check("<own:A>a</own:A>" + typed("closed Choice of Text")), Codes{});
    EXPECT_EQ(check("<own:A>a</own:A>" + typed("Integer")), Codes{7831});
    EXPECT_EQ(check(list + typed("Seq Text")), Codes{});
    EXPECT_EQ(check(list + typed("Text")), Codes{7831});
    EXPECT_EQ(check(Describe(type)), Codes{789});  // no category, although nothing uses the description
    EXPECT_EQ(check(Describe(category + type, "")), Codes{782});
}

TEST(PDFAMetadata, OfPagesFollowTheSameRules) {
    const auto check = [](const std::string& properties) {
        const std::string common = Stream("/Type /Metadata /Subtype /XML", MakePacket(""));
        const std::string own = Stream("/Type /Metadata /Subtype /XML", MakePacket(properties, "part='2'"));
        std::vector<std::string> objects = OnePage("", "", {common, own}, "/Metadata 6 0 R");
        objects[0] += "/Metadata 5 0 R";
        const PDFACompliance document(false, AsBytes(MakeFile(objects)), nullptr, e_Level2B);
        Codes codes;
        for (size_t i = 0; i < document.GetErrorCount(); ++i)
            if (std::to_string(document.GetError(i)).starts_with('7'))
                codes.push_back(document.GetError(i));
        return codes;
    };
    EXPECT_EQ(check(""), Codes{});
    EXPECT_EQ(check("<own:A>1</own:A>"), Codes{724});
    EXPECT_EQ(check("<"), Codes{723});
}

TEST(PDFAMetadata, NameTheLevelAndAgreeWithTheInformation) {
    const std::string title = "<dc:title><rdf:Alt><rdf:li xml:lang='x-default'>T</rdf:li></rdf:Alt></dc:title>";
    EXPECT_EQ(Check(MakePacket("", "part='1' pdfaid:conformance='B'")), Codes{7114});
    EXPECT_EQ(Check(MakePacket("", "part='2' pdfaid:conformance='C'")), Codes{7113});
    EXPECT_EQ(Check(MakePacket("", "part='2'")), Codes{7111});
    const std::string level_1b = MakePacket(title, "part='1' pdfaid:conformance='B'");
    EXPECT_EQ(Check(level_1b, "(T)", e_Level1B), Codes{});
    EXPECT_EQ(Check(level_1b, "(U)", e_Level1B), Codes{731});
    EXPECT_EQ(Check(MakePacket(title), "(U)"), Codes{});  // later parts let them differ
}

TEST(PDFAMetadata, KeepWhatTheInformationHasNoRoomFor) {
    const std::string packet = MakePacket(
        "<dc:identifier>urn:5</dc:identifier><own:Film>7</own:Film><dc:title><rdf:Alt><rdf:li xml:lang='x-default'>Old"
        "</rdf:li><rdf:li xml:lang='fr'>Vieux</rdf:li></rdf:Alt></dc:title><dc:creator><rdf:Seq><rdf:li>Ann</rdf:li>"
        "<rdf:li>Bob</rdf:li></rdf:Seq></dc:creator>",
        "part='3' own:Reel = '=8' xmlns:own='http://example.com/own/' pdfaid:conformance='A'");
    std::vector<std::string> objects =
        OnePage("", "", {Stream("/Type /Metadata /Subtype /XML", packet), "/Title (New)"});
    objects[0] += "/Metadata 5 0 R";
    for (const auto level : {e_Level1B, e_Level2B}) {
        PDFACompliance converted(true, AsBytes(MakeFile(objects, "/Info 6 0 R")), nullptr, level);
        const std::vector<SDF::DamageNote> notes = SDF::GetDamageNotes(converted.GetSDFDoc());
        ASSERT_EQ(notes.size(), 1u);
        EXPECT_TRUE(notes[0].message.ends_with(": own:Reel, own:Film")) << notes[0].message;

        const char* bytes = nullptr;
        size_t size = 0;
        converted.SaveAs(bytes, size);
        const std::string file(bytes, size);
        EXPECT_EQ(PDFACompliance(false, AsBytes(file), nullptr, level).GetErrorCount(), 0u);
        for (const char* kept : {"urn:5", ">New<", "Vieux", "Ann", "Bob"})
            EXPECT_NE(file.find(kept), file.npos) << kept;
        for (const char* lost : {"own:Film", "own:Reel", ">Old<"})
            EXPECT_EQ(file.find(lost), file.npos) << lost;
    }
}

TEST(PDFAMetadata, MakeUpNoDates) {
    const std::string unreadable = "A date is left out that can't be read: ";
    const std::pair<std::string, std::string> cases[] = {
        {"/Title (T)",                                         ""                                   },
        {"/CreationDate (Monday, March 03, 1997) /ModDate ()", unreadable + "Monday, March 03, 1997"},
        {"/ModDate (D:20011303040506)",                        unreadable + "D:20011303040506"      },
    };
    for (const auto& [info, note] : cases) {
        const std::string file = MakeFile(OnePage("", "", {info}), "/Info 5 0 R");
        for (const auto level : {e_Level1B, e_Level2B}) {
            PDFACompliance converted(true, AsBytes(file), nullptr, level);
            const auto notes = SDF::GetDamageNotes(converted.GetSDFDoc());
            EXPECT_EQ(notes.empty() ? "" : notes[0].message, note);
            const char* bytes = nullptr;
            size_t size = 0;
            converted.SaveAs(bytes, size);
            const std::string copy(bytes, size);
            EXPECT_TRUE(copy.find("xmp:CreatorTool") != copy.npos && copy.find("Date") == copy.npos) << info;
            EXPECT_EQ(PDFACompliance(false, AsBytes(copy), nullptr, level).GetErrorCount(), 0u) << info;
        }
    }
}

TEST(PDFAMetadata, AreNotedOnlyWhereSomethingIsLost) {
    const std::string all_but_properties = "Of the metadata, only what the document's properties have is left";
    const std::string unknown = "Metadata are left out that PDF/A doesn't know and the document doesn't describe: ";
    const std::string wide_packet = MakePacket("<dc:source>urn:5</dc:source><own:A/>");
    std::string wide = "\xFE\xFF";
    for (const char c : wide_packet)
        wide += {'\0', c};
    std::string damaged = MakePacket("<dc:source>urn:6</dc:source>");
    damaged.replace(damaged.find("''"), 2, "\"\xEF\xBB?");
    const struct {
        const char* what;
        std::string packet, note;
        const char* kept = "";
    } cases[] = {
        {"nothing",              "",                                                                ""                                                    },
        {"blanks",               " \n",                                                             ""                                                    },
        {"a wrapper",            "<?xpacket begin=''?><x:xmpmeta xmlns:x='x'/><?xpacket end='w'?>", ""                                                    },
        {"no property",          MakePacket(""),                                                    ""                                                    },
        {"empty ones",           MakePacket("<xmp:CreateDate/><dc:title> </dc:title><own:A/>"),     ""                                                    },
        {"a title without list", MakePacket("<dc:title>Old</dc:title>"),                            "",                                                     ">Old<"},
        {"an author without list",                      MakePacket("<dc:creator>Ann</dc:creator>"),                                                                "",                                                       ">Ann<"},
        {"UTF-16",               wide,                                                                                "",                                                                         "urn:5"},
        {"a damaged instruction",                    damaged,"","urn:6"},
        {"no date",MakePacket("<xmp:CreateDate>soon</xmp:CreateDate>"),                                                             unknown + "xmp:CreateDate"                                                                                                                               },
        {"no XML",              MakePacket("<dc:source>A & B</dc:source>"),                                 all_but_properties},
    };
    for (const auto& c : cases) {
        std::vector<std::string> objects = OnePage("", "", {Stream("/Type /Metadata /Subtype /XML", c.packet)});
        objects[0] += "/Metadata 5 0 R";
        PDFACompliance converted(true, AsBytes(MakeFile(objects)), nullptr, e_Level2B);
        std::string notes;
        for (const SDF::DamageNote& note : SDF::GetDamageNotes(converted.GetSDFDoc()))
            notes += note.message;
        EXPECT_EQ(notes, c.note) << c.what;

        const char* bytes = nullptr;
        size_t size = 0;
        converted.SaveAs(bytes, size);
        EXPECT_NE(std::string(bytes, size).find(c.kept), std::string::npos) << c.what;
    }
}

TEST(PDFAMetadata, OfPagesAreNotedWhereTheyGo) {
    const auto count_notes = [](const std::string& properties) {
        const std::string own = Stream("/Type /Metadata /Subtype /XML", MakePacket(properties, "part='2'"));
        const PDFACompliance converted(true, AsBytes(MakeFile(OnePage("", "", {own}, "/Metadata 5 0 R"))), nullptr,
                                       e_Level2B);
        return SDF::GetDamageNotes(converted.GetSDFDoc()).size();
    };
    EXPECT_EQ(count_notes("<dc:source>1</dc:source>"), 0u);
    EXPECT_EQ(count_notes("<own:A/>"), 0u);
    EXPECT_EQ(count_notes("<own:A>1</own:A>"), 1u);
}

TEST(PDFAMetadata, AreReadInWideEncodings) {
    const std::string packet = MakePacket("");
    std::string wide = "\xFE\xFF";
    for (const char c : packet)
        wide += {'\0', c};
    EXPECT_EQ(Check(wide), Codes{});
}

}  // namespace
}  // namespace vnx::PDF::PDFA
