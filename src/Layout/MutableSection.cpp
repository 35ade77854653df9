#include "Layout/MutableSection.h"

#include <algorithm>

#include "Layout/LayoutException.h"

namespace vnx::Layout {

MutableSection::MutableSection(DocumentSection& section, PaginationContextCore& core)
    : m_core(core),
      m_section(section),
      m_description(core.Description().GetSectionDescription(section)),
      m_ctx(core),
      m_content(*section.AsMutable(m_ctx)),
      m_columns(BuildColumns(section.m_columns, FromPoints(m_description.GetContentWidth()))),
      m_first_actual_page(GetNextPageNum(section.m_page_break_type, core.m_actual_page_num)),
      m_first_apparent_page(m_description.first_page_number ? m_description.first_page_number : m_first_actual_page),
      m_begins_on_used_page(m_first_actual_page == core.m_actual_page_num) {}

IntVec2 MutableSection::GetPageSize() const {
    return {FromPoints(m_description.page_width), FromPoints(m_description.page_height)};
}

void MutableSection::PlacePageContent() {
    if (m_column == 0) {
        if (m_completed_pages > 0 || !m_begins_on_used_page)
            BeginPage();
        m_top = m_core.m_free_top;
    }
    IntVec2 origin = {FromPoints(m_description.left_margin), m_top};
    for (size_t i = 0; i < m_column; ++i)
        origin.x += m_columns[i].width + m_columns[i].space_after;
    const int32_t height = m_core.m_free_bottom - m_top;
    if (height > 0 || !m_begins_on_used_page) {
        m_core.m_column_origin.x = origin.x;
        const int32_t bottom = m_top + PlaceColumn(origin, {m_columns[m_column].width, height}, false);
        m_core.m_free_top = std::max(m_core.m_free_top, bottom);
    }
    if (++m_column == m_columns.size()) {
        m_column = 0;
        ++m_completed_pages;
    }
}

/// Places header and footer. Where these reach into the space of the content, it gets less.
void MutableSection::BeginPage() {
    int32_t top = FromPoints(m_description.top_margin);
    int32_t bottom = GetPageSize().y - FromPoints(m_description.bottom_margin);
    if (DocumentSection* header = m_section.HeaderForPageNum(ApparentPageNum(), m_completed_pages))
        top = std::max(top, MutableSection(*header, m_core).PlaceAlone(false));
    if (DocumentSection* footer = m_section.FooterForPageNum(ApparentPageNum(), m_completed_pages))
        bottom = std::min(bottom, MutableSection(*footer, m_core).PlaceAlone(true));
    m_core.m_column_origin.y = m_core.m_free_top = top;
    m_core.m_free_bottom = bottom;
    m_begins_on_used_page = false;
}

/// As a header or footer. Returns the edge that it turns to the content.
int32_t MutableSection::PlaceAlone(bool is_footer) {
    const IntVec2 origin = {FromPoints(m_description.left_margin), FromPoints(m_description.top_margin)};
    const int32_t height = FromPoints(m_description.GetContentHeight());
    m_core.m_column_origin = origin;
    const int32_t content_height = PlaceColumn(origin, {m_columns[0].width, height}, is_footer);
    return is_footer ? origin.y + height - content_height : origin.y + content_height;
}

/// Returns the height of the content.
int32_t MutableSection::PlaceColumn(IntVec2 origin, IntVec2 size, bool at_bottom) {
    LAYOUT_CHECK(size.x > 0 && size.y > 0);
    PaginationCtx ctx = m_ctx;
    ctx.m_origin = origin;
    ctx.m_available.extent[eRightDir] = size.x;
    ctx.m_available.extent[eDownDir] = size.y;

    ResultBox result;
    result.NewRootBlock();
    m_content.PlaceContent(ctx, result);
    const DirExtents& shape = result.Shape();
    if (at_bottom)
        origin.y += ctx.m_available.TrailingOffset(eDownDir, shape);
    result.SetPreMove(origin);
    result.Block().SetPostMove(eRightDir, -origin.x);
    result.Block().SetPostMove(eDownDir, -origin.y);
    result.FinalizeContent();
    result.Block().SendTo(m_core.Stream());
    m_is_finished = !result.m_overstack_next;
    return shape.SizeWithMargins(eDownDir);
}

}  // namespace vnx::Layout
