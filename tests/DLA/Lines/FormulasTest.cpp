#include <gtest/gtest.h>

#include "DLA/Lines/Formulas.h"
#include "DLA/PageAnalysis.h"
#include "Markup/ResourceTracker.h"
#include "Support/TextDoc.h"

namespace vnx::DLA {
namespace {

std::string At(int x, int y, const std::string& text) {
    return "BT /F 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET\n";
}

std::string Rule(int x1, int x2, int y) {
    return std::to_string(x1) + " " + std::to_string(y) + " " + std::to_string(x2 - x1) + " 0.4 re f\n";
}

TEST(Formulas, AreTakenWholeWhereTheyStandBetweenLines) {
    const std::string text =
        At(10, 250, "The area of the triangle on the left is") + At(10, 150, "where the height is known to us.");
    // clang-format off
    const struct {
        const char *what, *formula;
        std::string content;
    } cases[] = {
        {"a fraction", "A = b h 2 (1)",
         At(80, 200, "A = ") + At(104, 207, "b h") + Rule(104, 122, 203) + At(110, 193, "2") + At(270, 200, "(1)")},
        {"one within a line", "",
         At(10, 238, "since both halves are as large as") + At(214, 242, "x") + Rule(214, 220, 240) +
             At(214, 231, "2") + At(226, 238, "= 4")},
        {"prose beside it", "A = b h 2",
         At(80, 200, "A = ") + At(104, 207, "b h") + Rule(104, 122, 203) + At(110, 193, "2") +
             At(135, 200, "for all triangles")},
        {"prose with signs, close below", "A = b h 2",
         At(80, 200, "A = ") + At(104, 207, "b h") + Rule(104, 122, 203) + At(110, 193, "2") +
             At(80, 181, "with a height h = 2 b")},
        {"the short end of a paragraph, close above", "A = b h 2",
         At(10, 238, "the half of it, so that") + At(10, 226, "we have") + At(22, 214, "A = ") + At(46, 221, "b h") +
             Rule(46, 64, 217) + At(52, 207, "2")},
        {"a table", "",
         Rule(80, 140, 222) + At(80, 212, "Total") + Rule(80, 140, 209) + At(80, 200, "x = 4.123") +
             Rule(80, 140, 197)},
        {"a word that is underlined", "",
         At(80, 200, "Name") + Rule(80, 104, 198) + At(80, 188, "Anne")},
    };
    // clang-format on
    for (const auto& c : cases) {
        const auto doc = vnx::Test::MakeTextDoc({text + c.content});
        pdf2html::ResourceTracker resources;
        PageAnalysis analysis(std::vector{doc->GetPage(1)}, resources);
        std::string found;
        for (const auto& region : analysis.Next()->regions)
            if (const auto* formula = dynamic_cast<const Cutout*>(region.get()))
                found += formula->m_text.ConvertToUtf8();
        EXPECT_EQ(found, c.formula) << c.what;
    }
}

}  // namespace
}  // namespace vnx::DLA
