#include <gtest/gtest.h>

#include "Markup/XmlWriter.h"

namespace vnx::pdf2html {
namespace {

TEST(XmlWriter, WritesAttributesLastFirst) {
    XmlWriter out;
    out.AddAttribute("a", "1").AddAttribute("b", 2.5).AddAttribute("a", "3").StartElement("p");
    out.AddAttribute("charset", "utf-8").WriteEmptyElement("meta");
    out.WriteElement("b", "x &lt; y");
    out.StartElement("i");
    out.EndAll();
    out.EndElement();
    EXPECT_EQ(out.GetText(), "<p a=\"3\" b=\"2.5\"><meta charset=\"utf-8\"/><b>x &lt; y</b><i></i></p>");
}

TEST(XmlWriter, WritesStyleRules) {
    XmlWriter out;
    out.WriteStyleRule(".nothing");
    out.AddStyle("width", {12.345, CssLength::e_px}).WriteStyleRule(".one");
    out.AddStyle("a", "1").AddTransform("none").WriteStyleRule(".many");
    EXPECT_EQ(out.GetText(),
              ".one { width:12.35px; }\n"
              ".many {\n\t-webkit-transform:none;\n\t-o-transform:none;\n\t-ms-transform:none;"
              "\n\t-moz-transform:none;\n\ttransform:none;\n\ta:1;\n}\n");
}

}  // namespace
}  // namespace vnx::pdf2html
