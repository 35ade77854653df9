#pragma once

#include "Layout/DocumentSection.h"
#include "Layout/PageDescription.h"

namespace vnx::Layout {

/// Fills pages with a section, column by column, and puts its headers and footers on them.
class MutableSection {
public:
    /// It begins on the core's present page or on a later one, as the section's page break wants it.
    MutableSection(DocumentSection& section, PaginationContextCore& core);

    /// The page that it goes on with: counted from the start of the document, and as the section numbers it.
    uint32_t ActualPageNum() const { return m_first_actual_page + m_completed_pages; }
    uint32_t ApparentPageNum() const { return m_first_apparent_page + m_completed_pages; }
    IntVec2 GetPageSize() const;
    bool IsFinished() const { return m_is_finished; }

    /// Fills the next column and sends it to the core's stream.
    void PlacePageContent();

private:
    void BeginPage();
    int32_t PlaceAlone(bool is_footer);
    int32_t PlaceColumn(IntVec2 origin, IntVec2 size, bool at_bottom);

    PaginationContextCore& m_core;
    const DocumentSection& m_section;
    const SimpleSectionDescription& m_description;
    const PaginationCtx m_ctx;
    iMutableElement& m_content;
    const std::vector<ColumnWidth> m_columns;
    uint32_t m_first_actual_page;
    uint32_t m_first_apparent_page;
    uint32_t m_completed_pages = 0;
    size_t m_column = 0;         // to be filled next
    int32_t m_top = 0;           // of the present page's columns
    bool m_begins_on_used_page;  // below another section
    bool m_is_finished = false;
};

}  // namespace vnx::Layout
