#include <gtest/gtest.h>

#include "Filters/IndentingXMLWriter.h"
#include "Filters/MemoryFilter.h"
#include "Support/Files.h"

namespace vnx::Common {
namespace {

using Test::AsText;

TEST(IndentingXMLWriter, IndentsEscapesAndReversesAttributes) {
    Filters::MemoryFilter memory;
    Filters::FilterWriter output(memory);
    IndentingXMLWriter xml(output);
    xml.StartElement("a");
    xml.AddAttribute("href", "\"it's\"");
    xml.AddAttribute("id", "1");
    xml.StartElement("b");
    xml.WriteElement("c", "<");
    xml.WriteElement("d", "<e/>", false);
    xml.EndAll();
    output.Flush();
    EXPECT_EQ(AsText(memory.GetData()),
              "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<a>\n\t<b id=\"1\" href=\"&quot;it's&quot;\">\n"
              "\t\t<c>&lt;</c>\n\t\t<d><e/></d>\n\t</b>\n</a>");
}

}  // namespace
}  // namespace vnx::Common
