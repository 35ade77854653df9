// Prints what the analysis finds on each page, in the order of reading: paragraphs as text, tables row by row with tabs
// between the cells, pictures as their size. Between pages stands a form feed. `--drawn` also writes a copy of the
// document for each step of the analysis, PREFIX_Paragraphs.pdf and so on, with what the step found drawn over its
// pages.

#include <cstdio>
#include <optional>
#include <utility>

#include "CommandLine.h"
#include "DLA/Output/DebugPages.h"
#include "DLA/PageAnalysis.h"
#include "DLA/Tables/Table.h"
#include "Markup/ResourceTracker.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"
#include "icu/BIDIwrap.h"

using namespace vnx;

namespace {

std::string GetText(const DLA::TextSegment& line) {
    return (line.HasRightToLeft() ? ICU::TransformInverseBidi(line.m_text) : line.m_text).ConvertToUtf8();
}

void Print(const DLA::Table& table) {
    for (size_t row = table.GetRowCount(); row-- > 0;) {
        std::string text;
        for (size_t column = 0; column < table.GetColumnCount(); ++column) {
            text += column > 0 ? "\t" : "";
            const DLA::Table::Cell& cell = table.m_cells[row][column];
            for (const DLA::TextSegment* line : cell)
                text += (line == cell.front() ? "" : " ") + GetText(*line);
        }
        std::printf("%s\n", text.c_str());
    }
}

void Print(const DLA::Paragraph& paragraph) {
    std::string text;
    const DLA::TextSegment* previous = nullptr;
    for (const DLA::TextSegment* line : paragraph.m_children) {
        // The words of a widely justified line stand apart.
        if (const DLA::TextSegment* before = std::exchange(previous, line))
            text += DLA::VerticalOverlap(before->m_bbox, line->m_bbox) > 0.5 * line->GetHeight() ? " " : "\n";
        text += GetText(*line);
    }
    std::printf("%s\n", text.c_str());
}

void Print(const DLA::Region& region) {
    if (const auto* table = dynamic_cast<const DLA::Table*>(&region))
        Print(*table);
    else if (const auto* paragraph = dynamic_cast<const DLA::Paragraph*>(&region))
        Print(*paragraph);
    else if (const auto* cutout = dynamic_cast<const DLA::Cutout*>(&region); cutout && !cutout->m_text.Empty())
        std::printf("%s\n", cutout->m_text.ConvertToUtf8().c_str());
    else
        std::printf("[picture, %.0f x %.0f points]\n", region.GetWidth(), region.GetHeight());
    std::printf("\n");
}

}  // namespace

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 1, "layout [--pages A-B] [--password P] [--drawn PREFIX] FILE.pdf");
    Corvix::Initialize();

    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile()));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    const auto [first, last] = arguments.GetPages(doc.GetPageCount());
    std::vector<PDF::Page> pages;
    for (int number = first; number <= last; ++number)
        pages.push_back(doc.GetPage(number));
    std::optional<DLA::DebugPages> drawings;
    if (arguments.Has("--drawn"))
        drawings.emplace(doc);
    pdf2html::ResourceTracker resources;
    DLA::PageAnalysis analysis(std::move(pages), resources);
    for (int number = first; const DLA::PageStore* page = analysis.Next(); ++number) {
        if (number > first)
            std::printf("\f");
        for (const auto& region : page->regions)
            Print(*region);
        if (drawings)
            drawings->Draw(*page, number);
    }
    if (drawings)
        drawings->Save(UString::FromUtf8(arguments.Get("--drawn")));
    std::fflush(stdout);  // before the notes
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
