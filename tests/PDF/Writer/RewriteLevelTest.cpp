#include <gtest/gtest.h>

#include "Common/Limits.h"
#include "Common/ScopeExit.h"
#include "PDF/Content/RepeatBudget.h"
#include "PDF/ElementReader.h"
#include "PDF/Writer/RewriteLevel.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

/// Writes the forms of the level anew, innermost first, and the level itself.
SDF::Obj* RewriteAll(ElementReader& reader, ElementWriter& writer) {
    return RewriteLevel(reader, writer, [&](Element& element) {
        if (element.GetType() == Element::e_form) {
            ElementWriter form_writer;
            reader.FormBegin();
            form_writer.Begin(element.GetXObject(), false);
            RewriteAll(reader, form_writer);
        }
        writer.WriteElement(&element);
    });
}

SDF::Obj* RewritePage(PDFDoc& doc) {
    ElementReader reader;
    ElementWriter writer;
    reader.Begin(doc.GetPage(1));
    writer.Begin(doc.GetPage(1), ElementWriter::e_replacement, false);
    return RewriteAll(reader, writer);
}

// clang-format off

TEST(RewriteLevel, WritesWhatTheContentSetsAndNothingElse) {
    const struct {
        const char *what, *content, *expected;
    } cases[] = {
        {"colours of the page", "0 0 1 1 re f", "0 0 1 1 re|f|"},
        {"the same colour again", "1 0 0 rg 2 w n", "1 0 0 rg|2 w|n|"},
        {"default values", "0 G 0 g 1 w [] 0 d 0 Tc /N gs n", "/G0 gs|0 G|0 g|1 w|[] 0 d|0 Tc|n|"},
        {"once only", "2 w n 2 w n q 2 w n Q n", "2 w|n|n|q|n|Q|n|"},
        {"a restored value", "q 2 w n Q n 2 w n", "q|2 w|n|Q|n|2 w|n|"},
        {"set before a group", "0 g q n 1 g n Q n", "0 g|q|n|1 scn|n|Q|n|"},
        {"the font of the page", "BT (a) Tj ET", "BT|(a) Tj|ET|"},
        {"the leading of the page", "BT T* 2 TL T* ET", "BT|T*|2 TL|0 -2 Td|ET|"},
        {"a distance that happens to be it", "BT 0 -9 Td ET", "BT|0 -9 Td|ET|"},
        {"only one side of overprint", "/O gs n", "/G0 gs|n|"},
    };
    for (const auto& c : cases) {
        const auto doc = MakeDoc(OnePage("1 0 0 rg 2 w /F 9 Tf 9 TL /X Do 0 1 0 rg 5 TL /X Do",
                                         "/XObject <</X 5 0 R>> /Font <</F 6 0 R>>",
                                         {Stream("/Subtype /Form /BBox [0 0 9 9] /Resources <</ExtGState <</N <</BM /Normal /ca 1>> "
                                                 "/O <</op false>>>>>>", c.content),
                                          "/Type /Font /Subtype /Type1 /BaseFont /Courier"}));
        RewritePage(*doc);
        EXPECT_EQ(ContentOf(doc->GetSDFDoc().GetObj(5)), c.expected) << c.what;
    }
}

// clang-format on

TEST(RewriteLevel, LeavesContentThatTheReaderWithholds) {
    const auto make_chain = [](int depth, const char* content) {
        std::vector<std::string> forms;
        for (int i = 0; i < depth; ++i)
            forms.push_back(Stream("/Subtype /Form /Resources <</XObject <</X " + std::to_string(6 + i) + " 0 R>>>>",
                                   i + 1 < depth ? content : "0 0 1 1 re f"));
        return MakeDoc(OnePage("/X Do", "/XObject <</X 5 0 R>>", forms));
    };
    const int depth = Common::Limits::e_max_content_levels + 2;
    const auto deep = make_chain(depth, "/X Do");
    EXPECT_TRUE(RewritePage(*deep));
    EXPECT_EQ(ContentOf(deep->GetSDFDoc().GetObj(5)), "/Fm0 Do|");
    EXPECT_EQ(ContentOf(deep->GetSDFDoc().GetObj(4 + depth)), "0 0 1 1 re f");

    const auto repeating = make_chain(30, "/X Do /X Do");
    const Common::ScopeExit restore(
        [steps = RepeatBudget::least_steps.exchange(1000)] { RepeatBudget::least_steps = steps; });
    ElementReader reader;
    ElementWriter writer;
    const std::function<void(Element&)> read_on = [&](Element& element) {
        if (element.GetType() != Element::e_form)
            return;
        reader.FormBegin();
        while (Element* inner = reader.Next())
            read_on(*inner);
        reader.End();
    };
    reader.Begin(repeating->GetPage(1));
    writer.Begin(repeating->GetPage(1), ElementWriter::e_replacement, false);
    EXPECT_EQ(RewriteLevel(reader, writer, read_on), nullptr);
    EXPECT_FALSE(repeating->IsModified());
}

TEST(RewriteLevel, AFailureClosesTheLevelAndKeepsTheContent) {
    const auto doc = MakeDoc(OnePage("n"));
    ElementReader reader;
    ElementWriter writer;
    reader.Begin(doc->GetPage(1));
    writer.Begin(doc->GetPage(1), ElementWriter::e_replacement, false);
    EXPECT_FAILS(RewriteLevel(reader, writer, [](Element&) { VNX_THROW("no"); }), "no");
    EXPECT_EQ(reader.Current(), nullptr);
    EXPECT_FALSE(doc->IsModified());
}

}  // namespace
}  // namespace vnx::PDF
