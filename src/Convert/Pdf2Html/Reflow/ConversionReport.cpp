#include "Convert/Pdf2Html/Reflow/ConversionReport.h"

#include "Common/NumberText.h"
#include "Common/XMLEscape.h"
#include "DLA/Tables/Table.h"
#include "FDF/FDFDoc.h"
#include "PDF/Annot.h"

namespace vnx::pdf2html {

namespace {

double GetArea(const CommonRect& box) { return (box.x2 - box.x1) * (box.y2 - box.y1); }

/// What two boxes share of the area that both cover.
double GetOverlap(const CommonRect& a, const CommonRect& b) {
    const double shared = DLA::HorizontalOverlap(a, b) * DLA::VerticalOverlap(a, b);
    const double covered = GetArea(a) + GetArea(b) - shared;
    return covered > 0 ? shared / covered : 0;
}

/// A table and the lines of its header, which follow it.
struct TableSquares {
    const DLA::SquareRecord* table;
    int header_count = 0;
};

std::vector<TableSquares> ListTables(const DLA::SquareRegionSet& squares, int page_index) {
    std::vector<TableSquares> tables;
    const auto page = squares.pages.find(page_index);
    if (page == squares.pages.end())
        return tables;
    for (const DLA::SquareRecord& record : page->second)
        if (!record.title.empty())
            tables.push_back({&record});
        else if (!tables.empty())
            ++tables.back().header_count;
    return tables;
}

void Compare(const TableSquares& expected, const TableSquares* found, double overlap,
             ConversionReport::Counters& counters) {
    if (!found) {
        ++counters[ConversionReport::e_missed];
        return;
    }
    if (overlap < 0.9)
        ++counters[overlap > 0.5 ? ConversionReport::e_mostly_found : ConversionReport::e_partly_found];
    const std::string_view a = expected.table->title, b = found->table->title;
    const bool same_rows = a.substr(0, a.find(',')) == b.substr(0, b.find(','));
    const bool same_columns = a.substr(a.find(',') + 1) == b.substr(b.find(',') + 1);
    counters[ConversionReport::e_same_rows] += same_rows;
    counters[ConversionReport::e_same_columns] += same_columns;
    counters[ConversionReport::e_same_cells] += same_rows && same_columns;
    counters[ConversionReport::e_same_headers] += expected.header_count == found->header_count;
}

std::string MakeCell(const std::string& text) { return "<td>" + text + "</td>\n"; }

}  // namespace

void ConversionReport::AddDocument(const UString& document, const UString& folder, DLA::SquareRegionSet expected) {
    m_document = document;
    m_expected = std::move(expected);
    m_counters.clear();
    auto place = std::ranges::find(m_folders, folder, &Folder::path);
    if (place == m_folders.end())
        place = m_folders.insert(place, {folder, {}});
    place->documents.push_back(document);
}

void ConversionReport::AddPage(const DLA::PageStore& page, int page_index) {
    DLA::SquareRegionSet squares;
    AddTableSquares(page, page_index, squares);
    std::vector<TableSquares> found = ListTables(squares, page_index);
    Counters& counters = m_counters[e_tables];
    for (const TableSquares& expected : ListTables(m_expected, page_index)) {
        ++counters[e_expected];
        const auto overlap = [&](const TableSquares& table) {
            return GetOverlap(expected.table->rect, table.table->rect);
        };
        const auto best = std::ranges::max_element(found, {}, overlap);
        if (best == found.end() || overlap(*best) == 0) {
            Compare(expected, nullptr, 0, counters);
        } else {
            Compare(expected, &*best, overlap(*best), counters);
            found.erase(best);
        }
    }
    counters[e_unexpected] += static_cast<int>(found.size());
}

std::string ConversionReport::MakeDocumentRow(long ticks, int64_t size_in_kb) {
    const Counters& counters = m_counters[e_tables];
    const int expected = counters[e_expected], mostly = counters[e_mostly_found], partly = counters[e_partly_found];
    const int found = expected - partly - mostly - counters[e_missed];
    std::string row = "<tr><td style=\"word-break:break-all; width:300px;\">" +
                      Common::XMLEscape(m_document.ConvertToAscii()) + "</td>\n" + MakeCell(std::to_string(ticks)) +
                      MakeCell(std::to_string(size_in_kb));
    for (const int count : {found, counters[e_unexpected], mostly, expected})
        row += MakeCell(std::to_string(count));
    if (expected) {
        for (const int count :
             {counters[e_unexpected], found, mostly + found, partly + mostly + found, counters[e_same_rows],
              counters[e_same_columns], counters[e_same_cells], counters[e_same_headers]})
            row += MakeCell(Common::FormatGeneral(1.0 * count / expected));
    } else {
        row += MakeCell("N/A") + MakeCell("N/A");
    }
    for (const auto& [category, values] : m_counters)
        for (size_t i = 0; i < values.size(); ++i)
            m_totals[category][i] += values[i];
    return row + "</tr>";
}

DLA::SquareRegionSet ReadSquareAnnotations(const UString& path) {
    DLA::SquareRegionSet squares;
    const std::unique_ptr<FDF::FDFDoc> file = FDF::FDFDoc::CreateFromXFDF(path);
    const SDF::Obj* const annots = file->GetFDF()->FindObj("Annots");
    for (size_t i = 0; annots && annots->IsArray() && i < annots->Size(); ++i) {
        SDF::Obj* const dict = annots->GetAt(i);
        const SDF::Obj* const page = dict->IsDict() ? dict->FindObj("Page") : nullptr;
        const PDF::Annot annot(dict);
        if (!page || !page->IsNumber() || annot.GetType() != PDF::Annot::e_Square)
            continue;
        const auto get_text = [&](const char* key) {
            const SDF::Obj* const text = dict->FindObj(key);
            return text && text->IsString() ? Common::UStringToUtf8(text->GetAsPDFText()) : std::string();
        };
        const PDF::ColorPt color = annot.GetColorAsRGB();
        const std::string subject = get_text("Subj");
        squares.pages[static_cast<int>(page->GetNumber())].push_back({
            annot.GetRect().Normalized(),
            {color.Get(0), color.Get(1), color.Get(2)},
            subject.empty() ? "0" : subject,
            get_text("T")
        });
    }
    return squares;
}

}  // namespace vnx::pdf2html
