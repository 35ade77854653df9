#pragma once

#include <array>
#include <map>
#include <vector>

#include "DLA/Output/SquareRegions.h"

namespace vnx::pdf2html {

/// Measures how well the analysis finds tables: against the squares of an XFDF file beside the document, as
/// `DLA::AddTableSquares` makes them. Each document gets a row of an HTML table, to which any number of conversions
/// add.
class ConversionReport {
public:
    /// The documents converted into one folder.
    struct Folder {
        UString path;
        std::vector<UString> documents;
    };
    enum Category { e_tables = 2 };
    /// What is counted of a category. Those from `e_same_rows` on are of the tables found whole or in part.
    enum Counter {
        e_expected,
        e_missed,
        e_unexpected,
        e_mostly_found,  ///< The boxes share more than half of their area, but not nearly all.
        e_partly_found,
        e_same_rows,
        e_same_columns,
        e_same_cells,  ///< Both.
        e_same_headers,
        e_counter_count = 12
    };
    using Counters = std::array<int, e_counter_count>;

    explicit ConversionReport(const UString& file_name) : m_file_name(file_name) {}

    /// Begins with a document. Without a file of expected squares, `expected` is empty.
    void AddDocument(const UString& document, const UString& folder, DLA::SquareRegionSet expected);
    void AddPage(const DLA::PageStore& page, int page_index);
    /// The row of the document, which also goes into the totals.
    std::string MakeDocumentRow(long ticks, int64_t size_in_kb);

    const UString& GetFileName() const { return m_file_name; }
    const std::vector<Folder>& GetFolders() const { return m_folders; }
    const std::map<int, Counters>& GetTotals() const { return m_totals; }

private:
    const UString m_file_name;
    std::vector<Folder> m_folders;
    UString m_document;
    DLA::SquareRegionSet m_expected;
    std::map<int, Counters> m_counters, m_totals;
};

/// The square annotations of an XFDF file.
DLA::SquareRegionSet ReadSquareAnnotations(const UString& path);

}  // namespace vnx::pdf2html
