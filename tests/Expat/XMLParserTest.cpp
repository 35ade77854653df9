#include "Expat/XMLParser.h"
#include "Support/Bytes.h"
#include "Support/Expect.h"

namespace vnx::XML {
namespace {

struct Document {
    explicit Document(std::string_view xml) : input(Test::Input(xml)) {}

    std::unique_ptr<Filters::Filter> input;
    Filters::FilterReader reader{*input};
    XMLParser parser{reader};
};

/// As "name(children)", down to `levels`.
std::string Outline(XMLParser& parser, uint32_t levels) {
    std::string outline;
    for (const uint32_t depth = parser.GetTargetDepth(); depth < levels && parser.Advance();
         parser.SetTargetDepth(depth)) {
        outline += parser.GetName() + "(";
        parser.SetTargetDepth(depth + 1);
        outline += Outline(parser, levels) + ")";
    }
    return outline;
}

TEST(XMLParser, VisitsTheDepthsAskedFor) {
    const std::string long_gap(50'000, ' ');
    const std::tuple<std::string, uint32_t, const char*> cases[] = {
        {"<r><a/><b><c/></b><d></d></r>",                9, "r(a()b(c())d())"},
        {"<r><a/><b><c/></b><d></d></r>",                2, "r(a()b()d())"   },
        {"<r/>",                                         9, "r()"            },
        {"<r xmlns='u'><!--" + long_gap + "--><a/></r>", 9, "u@r(u@a())"     },
    };
    for (const auto& [xml, levels, expected] : cases) {
        Document document(xml);
        EXPECT_EQ(Outline(document.parser, levels), expected);
        EXPECT_FALSE(document.parser.Advance());
    }
}

TEST(XMLParser, KeepsAttributes) {
    Document document("<r k='&lt;v'>one <b>two</b></r>");
    XMLParser& parser = document.parser;
    ASSERT_TRUE(parser.Advance());
    EXPECT_FALSE(parser.Advance());
    EXPECT_EQ(*parser.FindAttribute("k"), "<v");
}

TEST(XMLParser, ReportsFailures) {
    for (const char* xml : {"", "<r><a></r>", "<r>"})
        EXPECT_FAILS(Document document(xml); Outline(document.parser, 9), "XML Parsing error") << xml;

    Document document("<r>text</r>");
    document.parser.GetHandlers().text = [](std::string_view) { VNX_THROW("from the handler"); };
    EXPECT_FAILS(Outline(document.parser, 9), "from the handler");
}

}  // namespace
}  // namespace vnx::XML
