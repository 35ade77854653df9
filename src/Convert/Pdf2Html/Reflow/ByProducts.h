#pragma once

#include <ctime>
#include <optional>

#include "DLA/Output/DebugPages.h"
#include "DLA/Output/SquareRegions.h"
#include "DLA/Output/TaggedCopy.h"

namespace vnx::pdf2html {

class ConversionReport;

/// What helps to judge and to improve the analysis. The files go into the output folder, named after the document.
struct ReflowByProducts {
    bool has_debug_pages = false;  ///< "_Paragraphs.pdf" and so on: what each step has found, drawn over the pages.
    bool has_xfdf = false;         ///< ".xfdf": squares around tables and the lines of their headers.
    bool has_marked_copy = false;  ///< "_Marked.pdf", with those squares.
    bool has_tagged_copy = false;  ///< "_Tagged.pdf", with a logical structure.
    ConversionReport* report = nullptr;  ///< Gets a row for the document.
};

/// Makes them in the course of a conversion.
class ByProductWriter {
public:
    /// `stem` is the document's name without its ending.
    ByProductWriter(const ReflowByProducts& wanted, const PDF::PDFDoc& doc, const UString& folder, const UString& stem);

    void AddPage(const DLA::PageStore& page, int page_num);
    void Finish();

private:
    void AppendReportRow() const;

    const ReflowByProducts& m_wanted;
    const PDF::PDFDoc& m_doc;
    const UString m_path;  ///< Of the files, without their endings.
    std::optional<DLA::DebugPages> m_debug_pages;
    std::optional<DLA::TaggedCopy> m_tagged_copy;
    DLA::SquareRegionSet m_squares;
    const std::clock_t m_start = std::clock();
};

}  // namespace vnx::pdf2html
