#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>

#include "PDF/PDFA/XmpEditing.h"
#include "PDF/PDFA/XmpPacket.h"
#include "Support/Expect.h"
#include "Support/Repeated.h"

namespace vnx::PDF::PDFA {
namespace {

using namespace std::string_literals;
using namespace Test;

constexpr XmpProperty title{Xmp::dc, "dc", "title", XmpProperty::e_localized};
constexpr XmpProperty creator{Xmp::dc, "dc", "creator", XmpProperty::e_list};
constexpr XmpProperty producer{Xmp::pdf, "pdf", "Producer", XmpProperty::e_simple};

/// With prefixes that only this program uses, and blanks in places where few have them.
std::string MakePacket(const std::string& attributes, const std::string& elements) {
    return "<?xpacket begin='\xEF\xBB\xBF' id='W5M0MpCehiHzreSzNTczkc9d'?>\n<!-- ours -->"
           "<r:RDF xmlns:r='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><r:Description r:about = 'uuid:1' "
           "xmlns:d='http://purl.org/dc/elements/1.1/'\n\txmlns:p='http://ns.adobe.com/pdf/1.3/' xmlns:own='urn:own' "
           "own:Note='a > b'" +
           attributes + ">" + elements + "<own:More  x='1'/></r:Description  ></r:RDF>\n      <?xpacket end='w'?>";
}

TEST(XmpEditing, ChangesNothingButTheValue) {
    // clang-format off
    const struct {
        const char* what;
        XmpProperty property;
        std::string old_attributes, old_elements, new_attributes, new_elements;
    } cases[] = {
        {"an element", producer, "", "<p:Producer>Old &amp; gone</p:Producer>", "", "<p:Producer>A&lt;B</p:Producer>"},
        {"an empty one", producer, "", "<p:Producer />", "", "<p:Producer >A&lt;B</p:Producer>"},
        {"an attribute", producer, " p:Producer = \"Old\" own:Last=''", "", " p:Producer = \"A&lt;B\" own:Last=''", ""},
        {"a title in two languages", title,
         "", "<d:title><r:Alt><r:li xml:lang='de'>Alt</r:li><r:li xml:lang='x-default'>Old</r:li></r:Alt></d:title>",
         "", "<d:title><r:Alt><r:li xml:lang='de'>Alt</r:li><r:li xml:lang='x-default'>A&lt;B</r:li></r:Alt></d:title>"},
        {"one that repeats the default", title,
         "", "<d:title><r:Alt><r:li xml:lang='x-default'>Old</r:li><r:li xml:lang='en'>Old</r:li></r:Alt></d:title>",
         "", "<d:title><r:Alt><r:li xml:lang='x-default'>A&lt;B</r:li><r:li xml:lang='en'>A&lt;B</r:li></r:Alt></d:title>"},
        {"a title without languages", title, "", "<d:title>Old</d:title>",
         "", "<d:title><r:Alt><r:li xml:lang=\"x-default\">A&lt;B</r:li></r:Alt></d:title>"},
        {"several authors", creator, "", "<d:creator><r:Seq> <r:li>X</r:li> <r:li>Y</r:li> </r:Seq></d:creator>",
         "", "<d:creator><r:Seq> <r:li>A&lt;B</r:li> </r:Seq></d:creator>"},
    };
    // clang-format on
    for (const auto& c : cases)
        EXPECT_EQ(SetXmpProperty(MakePacket(c.old_attributes, c.old_elements), c.property, "A<B"),
                  MakePacket(c.new_attributes, c.new_elements))
            << c.what;
}

TEST(XmpEditing, AddsWhatIsMissing) {
    for (const XmpProperty& property : {title, creator, producer}) {
        const std::string old = MakePacket("", "");
        EXPECT_EQ(SetXmpProperty(old, property, ""), old);
        const XmpPacket changed(SetXmpProperty(old, property, "Ä"));
        const XmpNode* added = changed.Find(property.ns, property.name);
        ASSERT_TRUE(added) << property.name;
        EXPECT_EQ((added->IsArray() ? added->children.at(0) : *added).text, "Ä");
        EXPECT_TRUE(changed.Find("urn:own", "Note"));
    }
}

TEST(XmpEditing, RefusesWhatItCannotRead) {
    EXPECT_FAILS(SetXmpProperty("<a/>", title, "T"), "no RDF");
    EXPECT_FAILS(SetXmpProperty("<a", title, "T"), "XML Parsing error");
    EXPECT_FAILS(SetXmpProperty(MakePacket("", "<p:Producer r:resource='urn:x'/>"), producer, "T"), "Bad RDF");
}

TEST(XmpEditing, RemovesThousandsOfPropertiesAtOnce) {
    const std::string kept = "<own:kept>" + std::string(1000, 'x') + "</own:kept>";
    std::string attributes;
    for (int i = 0; i < 20'000; ++i)
        attributes += " own:bad" + std::to_string(i) + "='x'";
    const std::string packet = MakePacket(attributes, Repeated("<own:bad/>" + kept, 2000));
    std::string changed;
    const auto measure = [&](std::string_view removed) {
        const clock_t start = clock();
        changed = RemoveXmpProperties(
            packet, [&](std::string_view, std::string_view name) { return name.starts_with(removed); });
        return clock() - start;
    };
    clock_t none = measure("none"), all = measure("bad");
    EXPECT_TRUE(changed == MakePacket("", Repeated(kept, 2000)));
    for (int i = 0; i < 2; ++i) {  // the best of three counts: other programs slow some of them down
        none = std::min(none, measure("none"));
        all = std::min(all, measure("bad"));
    }
    EXPECT_LT(all, 8 * none);
}

TEST(XmpEditing, RemovesPropertiesThatStandForOneEntity) {
    const std::string start = "<!DOCTYPE r:RDF [<!ENTITY e '<own:bad/><own:bad/>'>]>";
    const auto is_bad = [](std::string_view, std::string_view name) { return name == "bad"; };
    const auto make = [&](const std::string& elements) {
        return start +
               "<r:RDF xmlns:r='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><r:Description xmlns:own='urn:own'>" +
               elements + "</r:Description></r:RDF>";
    };
    EXPECT_EQ(RemoveXmpProperties(make("&e;<own:kept/>"), is_bad), make("<own:kept/>"));
}

TEST(XmpPacket, FindsEachOfManyPropertiesAtOnce) {
    std::string elements;
    for (int i = 0; i < 40'000; ++i)
        elements += "<own:p" + std::to_string(i) + "/>";
    const clock_t start = clock();
    const XmpPacket packet(MakePacket("", elements));
    const clock_t read = clock();
    for (const XmpNode& property : packet.GetProperties())
        ASSERT_EQ(packet.Find(property.ns, property.name), &property);
    EXPECT_LT(clock() - read, read - start) << "longer than it takes to read them";
}

TEST(XmpPacket, FindsEachOfManyDescriptionsAtOnce) {
    std::string descriptions;
    for (int i = 0; i < 20'000; ++i)
        descriptions += "<r:li r:parseType='Resource'><pr:name>p" + std::to_string(i) +
                        "</pr:name><pr:valueType>Text</pr:valueType></r:li>";
    const clock_t start = clock();
    const XmpPacket packet(MakePacket(
        " xmlns:e='http://www.aiim.org/pdfa/ns/extension/' xmlns:s='http://www.aiim.org/pdfa/ns/schema#' "
        "xmlns:pr='http://www.aiim.org/pdfa/ns/property#'",
        "<e:schemas><r:Bag><r:li r:parseType='Resource'><s:namespaceURI>urn:own</s:namespaceURI><s:property><r:Seq>" +
            descriptions + "</r:Seq></s:property></r:li></r:Bag></e:schemas>"));
    const clock_t read = clock();
    for (int i = 0; i < 20'000; ++i)
        ASSERT_EQ(packet.FindDescribedType("urn:own", "p" + std::to_string(i)), "Text");
    EXPECT_EQ(packet.FindDescribedType("urn:own", "other"), "");
    EXPECT_LT(clock() - read, read - start) << "longer than it takes to read them";
}

}  // namespace
}  // namespace vnx::PDF::PDFA
