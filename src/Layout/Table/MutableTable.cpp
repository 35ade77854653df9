/*
 * Places a table region by region, using one object that remembers the current row and what its
 * cells have left. PlaceContent places rows until one returns false, then names itself as the
 * element to go on with. Within a row, PlaceCell lays out the content of the cells that end there,
 * and FinishCell positions it and draws the border once the row's height is known. Tops and the
 * lower edge start anew in each region, while the row and the rests carry over.
 */
#include "Layout/Table/MutableTable.h"

#include <algorithm>

#include "Layout/Placement.h"

namespace vnx::Layout {

MutableTable::MutableTable(const SimpleTable& table)
    : m_table(table), m_spacing(FromPoints(table.GetCellSpacing())), m_edges{m_spacing} {
    // With a spacing of 10 and columns of 100 and 50, the edges are 10, 120 and 180. The last one
    // is thus the width of the whole table, with spacing on both sides.
    for (size_t i = 0; i < table.NumColumns(); ++i)
        m_edges.push_back(m_edges.back() + FromPoints(table.ColumnWidth(i)) + m_spacing);
}

void MutableTable::PlaceContent(const PaginationCtx& ctx, ResultBox& result) {
    DirExtents shape;
    shape.extent[eRightDir] = shape.extent[eDownDir] = 2 * m_spacing;
    shape.margin[eLeftDir] = FromPoints(m_table.GetLeftIndent());
    if (!CheckFit(*this, shape, ctx, result))
        return;

    DirExtents whole = shape;
    whole.extent[eRightDir] = m_edges.back();
    // A table wider than the region has no spare room and begins at the left, whatever its
    // alignment.
    const int32_t spare = std::max(ctx.m_available.FreeSpaceAlong(eRightDir, whole), 0);
    const ContentAlignment alignment = m_table.GetHorizontalAlignment();
    m_left = alignment == AlignmentMiddle ? spare / 2 : alignment == AlignmentEnd ? spare : 0;
    m_bottom = m_spacing;
    m_tops.clear();
    // The row index moves on only after a finished row, so a split row is taken up again in the
    // next region.
    while (m_row < m_table.NumRows() && PlaceRow(ctx, result))
        ++m_row;

    if (m_row < m_table.NumRows()) {
        result.m_overstack_next = this;
        result.m_flags |= ResultBox::e_continues;
        if (m_bottom == m_spacing)
            result.m_flags |= ResultBox::e_no_progress;
        ResultBox no_content;
        // Cells that span into later rows get their border down to the last placed row, without
        // content. Those whose top is at the lower edge have no part in this region yet. The loop
        // runs over a copy because FinishCell erases from the map.
        for (const auto& [cell, top] : std::map(m_tops))
            if (top < m_bottom)
                FinishCell(*cell, m_bottom - m_spacing, no_content, result);
    }
    result.Shape().extent[eRightDir] = m_left + m_edges.back();
    result.Shape().extent[eDownDir] = m_bottom;
    // Without spacing there is no room for a separate frame, and GetBorder gives it to the cells
    // at the edges.
    if (m_spacing > 0) {
        result.Block().Move({m_left, 0});
        m_table.GetBorder().Draw({0, 0, m_edges.back(), m_bottom}, result.Block());
        result.Block().Move({-m_left, 0});
    }
}

/// Returns whether the row is finished.
bool MutableTable::PlaceRow(const PaginationCtx& ctx, ResultBox& result) {
    // The set height is a minimum for the row's first part only; what goes on in a later region is
    // as high as its content.
    int32_t height = m_is_row_begun ? 0 : FromPoints(m_table.RowHeight(m_row));
    // At the top of a column, a row that is too high is tried all the same, because moving it on
    // would gain no room.
    const bool is_at_top = m_bottom == m_spacing && ctx.m_origin.y == ctx.Core().m_column_origin.y;
    if (height > ctx.m_available.extent[eDownDir] - m_bottom && !is_at_top)
        return false;

    std::vector<PlacedCell> cells;
    bool is_finished = true;
    bool has_progress = false;
    for (size_t column = 0; column < m_table.NumColumns(); ++column) {
        const SimpleTableCell* cell = m_table.GetCell(column, m_row);
        // A cell that spans columns is found in each of them, but handled only in its first.
        if (!cell || cell->GetColumn() != column)
            continue;
        // Keeps the top from the first row in which the cell appears in this region. Content waits
        // for the cell's last row, where the full height is available.
        const int32_t top = m_tops.try_emplace(cell, m_bottom).first->second;
        if (!EndsInThisRow(*cell))
            continue;
        PlacedCell& placed = cells.emplace_back(PlacedCell{cell, {}});
        has_progress |= PlaceCell(ctx, placed);
        is_finished &= !m_rests[cell];
        if (placed.content.IsValid()) {
            const int32_t* padding = cell->GetSettings().padding;
            const int32_t needed =
                placed.content.Shape().SizeWithMargins(eDownDir) + padding[eUpDir] + padding[eDownDir];
            // A cell with its top at 10 that needs 80 makes a row at 60 at least 30 high: 10 + 80
            // - 60.
            height = std::max(height, top + needed - m_bottom);
        }
    }
    // Nothing is drawn yet, so the whole row can move on. Cells from rows above are then closed by
    // PlaceContent.
    if (!is_finished && !has_progress)
        return false;

    for (PlacedCell& placed : cells) {
        FinishCell(*placed.cell, m_bottom + height, placed.content, result);
        // In an unfinished row the null entries must stay, or used-up cells would begin again with
        // their first child in the next region.
        if (is_finished)
            m_rests.erase(placed.cell);
    }
    m_bottom += height + m_spacing;
    m_is_row_begun = !is_finished;
    return is_finished;
}

/// Returns whether anything of the cell is used up.
bool MutableTable::PlaceCell(const PaginationCtx& ctx, PlacedCell& placed) {
    const SimpleTableCell& cell = *placed.cell;
    iContentElement*& rest = m_rests.try_emplace(&cell, cell.FirstChild()).first->second;
    // An empty cell counts as progress when the row begins, but not when it goes on, since it was
    // used up before.
    if (!rest)
        return !m_is_row_begun;

    const int32_t* padding = cell.GetSettings().padding;
    const int32_t top = m_tops[&cell];
    PaginationCtx cell_ctx = ctx;
    cell_ctx.m_origin.y += top - m_spacing;  // the first row stands at the top of a column when the table does
    cell_ctx.m_available = {};
    cell_ctx.m_available.extent[eRightDir] = GetWidth(cell) - padding[eLeftDir] - padding[eRightDir];
    // Leaves room for the padding and for the spacing below the cell.
    cell_ctx.m_available.extent[eDownDir] =
        ctx.m_available.extent[eDownDir] - top - m_spacing - padding[eUpDir] - padding[eDownDir];
    cell_ctx.SetFlag(eRightDir, PaginationCtx::e_force, true);
    for (const Direction d : {eRightDir, eDownDir})
        cell_ctx.SetFlag(d, PaginationCtx::e_post_position, false);

    iMutableElement* element = rest->AsMutable(cell_ctx);
    placed.content.NewRootBlock();
    element->PlaceContent(cell_ctx, placed.content);
    const bool has_no_room = placed.content.HasFlag(ResultBox::e_cannot_place);
    // Content that found no room is kept in its mutable form for the next region; otherwise the
    // rest is what the element left over, or null.
    rest = has_no_room ? element : placed.content.m_overstack_next;
    if (!has_no_room && !placed.content.HasFlag(ResultBox::e_no_progress))
        return true;
    placed.content.DiscardContent();
    return false;
}

void MutableTable::FinishCell(const SimpleTableCell& cell, int32_t bottom, ResultBox& content, ResultBox& result) {
    const BoxSettings& settings = cell.GetSettings();
    const IntVec2 corner = {m_left + m_edges[cell.GetColumn()], m_tops[&cell]};
    const int32_t width = GetWidth(cell);
    const int32_t height = bottom - corner.y;
    if (content.IsValid()) {
        // The inner region starts inside the cell, so its left and upper extents are negative: a
        // width of 100 with 5 of padding on each side gives -5 and 95, which is 90 wide.
        DirExtents region;  // from the corner
        region.extent[eLeftDir] = -settings.padding[eLeftDir];
        region.extent[eUpDir] = -settings.padding[eUpDir];
        region.extent[eRightDir] = width - settings.padding[eRightDir];
        region.extent[eDownDir] = height - settings.padding[eDownDir];
        for (const Direction d : {eRightDir, eDownDir}) {
            const int32_t place = corner[d] + GetPosition(settings.justification[Axis(d)], d, region, content.Shape());
            content.SetPreMove(d, place);
            // Undoes the move before the content, so that what follows starts from the same point.
            content.Block().SetPostMove(d, -place);
        }
        content.FinalizeContent();
        result.AddChildContent(content);
    }
    result.Block().Move(corner);
    GetBorder(cell).Draw({0, 0, width, height}, result.Block());
    result.Block().Move(-corner);
    // Must come last, since the corner is read from this entry.
    m_tops.erase(&cell);
}

int32_t MutableTable::GetWidth(const SimpleTableCell& cell) const {
    // The edge behind the span includes one spacing too many. With the edges 10, 120 and 180, a
    // cell over both columns is 180 - 10 - 10 = 160 wide.
    return m_edges[cell.GetColumn() + cell.ColumnSpan()] - m_spacing - m_edges[cell.GetColumn()];
}

bool MutableTable::EndsInThisRow(const SimpleTableCell& cell) const {
    // A span may reach beyond the table; it then ends in the last row. A cell in row 2 that spans
    // 4 rows of a table with 4 ends in row 3.
    return m_row + 1 == std::min(cell.GetRow() + cell.RowSpan(), m_table.NumRows());
}

/// Without spacing, the cells at the edges draw the table's border, unless they have their own there.
SimpleBoxBorder MutableTable::GetBorder(const SimpleTableCell& cell) const {
    SimpleBoxBorder border = cell.GetBoxBorder();
    if (m_spacing > 0)
        return border;
    const auto take = [&](Direction side, bool is_at_edge) {
        if (is_at_edge && border[side].width == 0)
            border[side] = m_table.GetBorder()[side];
    };
    take(eLeftDir, cell.GetColumn() == 0);
    take(eUpDir, cell.GetRow() == 0);
    take(eRightDir, cell.GetColumn() + cell.ColumnSpan() == m_table.NumColumns());
    // Rows are compared with >= because a span may go past the last one. Columns can't, as AddCell
    // widens the table to hold the cell.
    take(eDownDir, cell.GetRow() + cell.RowSpan() >= m_table.NumRows());
    return border;
}

}  // namespace vnx::Layout
