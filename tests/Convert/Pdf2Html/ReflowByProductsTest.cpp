#include <gmock/gmock.h>

#include <filesystem>

#include "Convert/Pdf2Html/Reflow/ConversionReport.h"
#include "Convert/Pdf2Html/Reflow/WebPageReflowConverter.h"
#include "PDF/Struct/ContentItem.h"
#include "PDF/Struct/STree.h"
#include "Support/Files.h"
#include "Support/MakeDoc.h"
#include "Support/Run.h"

namespace vnx::pdf2html {
namespace {

using namespace Test;
using testing::HasSubstr;

/// Three rows and three columns between rules.
std::string MakeTable() {
    std::string content = "0.2 w ";
    const auto number = [](int value) { return std::to_string(value) + " "; };
    for (int i = 0; i <= 3; ++i)
        content += "5 " + number(40 + 10 * i) + "m 95 " + number(40 + 10 * i) + "l S " + number(5 + 30 * i) + "40 m " +
                   number(5 + 30 * i) + "70 l S\n";
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            content += "BT /F 5 Tf " + number(10 + 30 * column) + number(43 + 10 * row) + "Td (" +
                       (row == 2 ? "Head" : "12.") + std::to_string(3 * row + column) + ") Tj ET\n";
    return content;
}

TEST(ReflowByProducts, ShowWhatTheAnalysisHasFound) {
    const TempFolder folder;
    MakeDoc(OnePage(MakeTable(), "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Courier >> >>"))
        ->Save(UString::FromUtf8(folder / "table.pdf"));
    const PDF::PDFDoc doc(UString::FromUtf8(folder / "table.pdf"));
    ConversionReport report(UString::FromUtf8(folder / "report.html"));
    const auto convert = [&] {
        WebPageReflowConverter converter(doc, UString::FromUtf8(folder / "out"), {});
        converter.SetByProducts({true, true, true, true, &report});
        converter.Convert();
    };
    convert();
    EXPECT_THAT(ReadFile(folder / "report.html"), HasSubstr("<td>N/A</td>"));

    const std::string xfdf = ReadFile(folder / "out/table.xfdf");
    EXPECT_THAT(xfdf, HasSubstr("<square page=\"0\" rect=\"10"));
    EXPECT_THAT(xfdf, HasSubstr("color=\"#FF0000\" title=\"3,3\""));
    const PDF::PDFDoc marked(UString::FromUtf8(folder / "out/table_Marked.pdf"));
    EXPECT_GE(marked.GetPage(1).GetNumAnnots(), 1u);
    EXPECT_EQ(doc.GetPage(1).GetNumAnnots(), 0u);

    const PDF::PDFDoc tagged(UString::FromUtf8(folder / "out/table_Tagged.pdf"));
    const PDF::Struct::STree tree = PDF::Struct::STree::Create(tagged.GetSDFDoc());
    ASSERT_EQ(tree.GetNumKids(), 9);
    EXPECT_EQ(tree.GetKid(8).GetAsContentItem(0).GetMCID(), 8);
    EXPECT_THAT(RunProgram({"pdftotext", "-layout", folder / "out/table_Tagged.pdf", "-"}).output, HasSubstr("Head8"));

    int debug_files = 0;
    for (const auto& file : std::filesystem::directory_iterator(folder / "out"))
        debug_files += file.path().extension() == ".pdf";
    EXPECT_EQ(debug_files, 2 + 12);
    EXPECT_EQ(RunProgram({"qpdf", "--check", folder / "out/table_Specialized.pdf"}).errors, "");

    // What was found becomes what is expected.
    std::filesystem::copy(folder / "out/table.xfdf", folder / "table.xfdf");
    convert();
    const ConversionReport::Counters& totals = report.GetTotals().at(ConversionReport::e_tables);
    EXPECT_EQ(totals[ConversionReport::e_expected], 1);
    EXPECT_EQ(totals[ConversionReport::e_missed] + totals[ConversionReport::e_partly_found], 0);
    EXPECT_EQ(totals[ConversionReport::e_same_cells], 1);
    EXPECT_EQ(totals[ConversionReport::e_same_headers], 1);
    ASSERT_EQ(report.GetFolders().size(), 1u);
    EXPECT_EQ(report.GetFolders()[0].documents.size(), 2u);
}

TEST(ReflowByProducts, SurviveADamagedPage) {
    const TempFolder folder;
    const auto doc = MakeDoc(OnePage("BT /F 5 Tf 9 9 Td (seen) Tj ET BT ) ( Tj",
                                     "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Courier >> >>"));
    WebPageReflowConverter converter(*doc, UString::FromUtf8(folder / "out"), {});
    converter.SetByProducts({.has_debug_pages = true, .has_tagged_copy = true});
    converter.Convert();
    const PDF::PDFDoc tagged(UString::FromUtf8(folder / "out/_Tagged.pdf"));
    EXPECT_EQ(PDF::Struct::STree::Create(tagged.GetSDFDoc()).GetNumKids(), 0) << "what names no content";
}

}  // namespace
}  // namespace vnx::pdf2html
