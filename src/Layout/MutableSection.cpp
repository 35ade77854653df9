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
      m_first_apparent_page(m_description.first_page_number ? m_description.first_page_number : m_first_actual_page) {}

IntVec2 MutableSection::GetPageSize() const {
    return {FromPoints(m_description.page_width), FromPoints(m_description.page_height)};
}

void MutableSection::PlacePageContent() {
    if (m_column == 0)
        PlaceHeaderAndFooter();
    IntVec2 origin = {FromPoints(m_description.left_margin), FromPoints(m_description.top_margin) + m_header_overflow};
    for (size_t i = 0; i < m_column; ++i)
        origin.x += m_columns[i].width + m_columns[i].space_after;
    const int32_t height = FromPoints(m_description.GetContentHeight()) - m_header_overflow - m_footer_overflow;
    PlaceColumn(origin, {m_columns[m_column].width, height}, false);
    if (++m_column == m_columns.size()) {
        m_column = 0;
        ++m_completed_pages;
    }
}

/// Where these reach into the space of the content, it gets less.
void MutableSection::PlaceHeaderAndFooter() {
    m_header_overflow = m_footer_overflow = 0;
    if (DocumentSection* section = m_section.HeaderForPageNum(ApparentPageNum(), m_completed_pages)) {
        MutableSection header(*section, m_core);
        const int32_t bottom = header.PlaceAlone(false);
        m_header_overflow = std::max(bottom - FromPoints(m_description.top_margin), 0);
    }
    if (DocumentSection* section = m_section.FooterForPageNum(ApparentPageNum(), m_completed_pages)) {
        MutableSection footer(*section, m_core);
        const int32_t top = footer.PlaceAlone(true);
        m_footer_overflow = std::max(GetPageSize().y - FromPoints(m_description.bottom_margin) - top, 0);
    }
}

/// As a header or footer. Returns the edge that it turns to the content.
int32_t MutableSection::PlaceAlone(bool is_footer) {
    const IntVec2 origin = {FromPoints(m_description.left_margin), FromPoints(m_description.top_margin)};
    const int32_t height = FromPoints(m_description.GetContentHeight());
    const int32_t content_height = PlaceColumn(origin, {m_columns[0].width, height}, is_footer);
    return is_footer ? origin.y + height - content_height : origin.y + content_height;
}

/// Returns the height of the content.
int32_t MutableSection::PlaceColumn(IntVec2 origin, IntVec2 size, bool at_bottom) {
    LAYOUT_CHECK(size.x > 0 && size.y > 0);
    m_core.m_apparent_page_num = ApparentPageNum();
    m_core.m_column_origin = origin;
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
