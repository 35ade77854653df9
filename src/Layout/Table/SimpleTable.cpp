/*
 * Keeps the model of a table as a grid of slots, each pointing to the cell that covers it, so a
 * merged cell stands in several. Rows add cells through the table, which finds the first free
 * column, checks the span and fills the slots. Spans may claim slots in rows that don't exist yet,
 * and a cell with a row span of 0 grows as AddRow extends it. For pagination, AsMutable hands the
 * table to a MutableTable, which reads the grid.
 */
#include "Layout/Table/SimpleTable.h"

#include <algorithm>

#include "Layout/LayoutException.h"
#include "Layout/ResourceProvider.h"
#include "Layout/Table/MutableTable.h"
#include "Layout/iDescriptionWriter.h"

namespace vnx::Layout {
namespace {

void DescribeBorder(iDescriptionWriter& writer) {
    for (const char* side : {"Border.left", "Border.up", "Border.right", "Border.down"})
        writer.AddChild(side);
}

}  // namespace

// A growing cell reaches down to the last row there is: begun in row 1 of 4 rows, it spans 3.
size_t SimpleTableCell::RowSpan() const { return m_row_span ? m_row_span : m_table.NumRows() - m_row; }

double SimpleTableCell::GetWidth() const {
    double width = 0;
    for (size_t i = 0; i < m_column_span; ++i)
        width += m_table.ColumnWidth(m_column + i);
    return width;
}

double SimpleTableCell::GetHeight() const {
    double height = 0;
    // A fixed span may reach beyond the last row, for which RowHeight would throw. Columns need no
    // such limit, because the table is widened for each cell.
    for (size_t i = m_row; i < std::min(m_row + RowSpan(), m_table.NumRows()); ++i)
        height += m_table.RowHeight(i);
    return height;
}

void SimpleTableCell::SetWidth(double width) { m_table.SetColumnWidth(m_column, width); }
void SimpleTableCell::SetHeight(double height) { m_table.SetRowHeight(m_row, height); }

// Fixes the span at its present length. That is at least 1, as the cell's own row exists, so the
// cell no longer counts as growing.
void SimpleTableCell::FinalizeVMergedCell() { m_row_span = RowSpan(); }

void SimpleTableCell::Describe(iDescriptionWriter& writer) const {
    writer.WriteText("Type", "iVMergedTableCell");
    writer.WriteText("Type", "iTableCell");
    DescribeBorder(writer);
    SimpleBox::Describe(writer);
}

SimpleTableCell& SimpleTableRow::AddHMergedCell(size_t columns) {
    VNX_CHECK_AS(LayoutException, columns > 0, "horizontal span must be at least 1");
    return AddCell(columns, 1);
}

SimpleTableCell& SimpleTableRow::AddVMergedCell(size_t columns, size_t rows) {
    VNX_CHECK_AS(LayoutException, columns > 0 && rows > 0, "x and y spans must be at least 1");
    return AddCell(columns, rows);
}

SimpleTableCell& SimpleTableRow::BeginVMergedCell(size_t columns) {
    VNX_CHECK_AS(LayoutException, columns > 0, "x and y spans must be at least 1");
    // The 0 marks the cell as growing.
    return AddCell(columns, 0);
}

SimpleTableCell& SimpleTableRow::AddCell(size_t columns, size_t rows) {
    SimpleTableCell& cell = m_table.AddCell(m_index, columns, rows);
    // Comes after the table has accepted the cell, so one that is refused with an exception
    // doesn't become a child of the row.
    AddChild(cell);
    return cell;
}

SimpleTableCell* SimpleTableRow::FinalizeVMergedCell(size_t column) {
    // Looks in the table's last row, whichever row this is called on, because growing cells reach
    // that far. Any column the cell covers will do.
    SimpleTableCell* cell = m_table.GetCell(column, m_table.NumRows() - 1);
    if (!cell || !cell->IsGrowing())
        return nullptr;
    cell->FinalizeVMergedCell();
    return cell;
}

SimpleTableCell* SimpleTableRow::GetCell(size_t column) const { return m_table.GetCell(column, m_index); }

size_t SimpleTableRow::NumCells() const {
    size_t count = 0;
    // Cells that reach in from rows above count too, but an empty slot ends the count even when
    // there are cells behind it.
    while (GetCell(count))
        ++count;
    return count;
}

void SimpleTableRow::SetNumCells(size_t count) {
    // Counts anew each time, since filling a gap can join the row to a span behind it and raise
    // the count by more than one. If only column 1 is taken from above, one new cell makes the
    // count 2.
    while (NumCells() < count)
        AddCell();
}

iMutableElement* SimpleTableRow::AsMutable(const PaginationCtx&) {
    // Rows are children of the table, but MutableTable goes by the grid and never asks them for a
    // mutable form.
    VNX_THROW_AS(LayoutException, "!\"Don't do this\"");
}

void SimpleTableRow::Describe(iDescriptionWriter& writer) const {
    writer.WriteText("Type", "iTableRow");
    writer.WriteInt("NumColumns", static_cast<int32_t>(NumCells()));
    DescribeBorder(writer);
    iContentNode::Describe(writer);
}

SimpleTable::SimpleTable(ResourceProvider& resources, const SimpleParagraphStyle& style)
    : iContentNode(resources), m_default_cell_style(resources.StyleManager().CreateParagraphStyle({})) {
    m_default_cell_style.AssignNested(style);
}

SimpleTableRow& SimpleTable::AddRow() {
    const size_t index = m_rows.size();
    // Extends growing cells into the new row, in each column they cover, before the row can get
    // cells of its own. Those are then placed around them.
    if (index > 0) {
        for (size_t column = 0; column < NumColumns(); ++column)
            if (SimpleTableCell* cell = GetCell(column, index - 1); cell && cell->IsGrowing())
                Slot(column, index) = cell;
    }
    auto& row = Resources().Make<SimpleTableRow>(Resources(), *this, index);
    AddChild(row);
    m_rows.push_back(&row);
    // Heights run parallel to the rows. With 0, the content alone decides how high the row gets.
    m_heights.push_back(0);
    return row;
}

SimpleTableCell& SimpleTable::AddCell(size_t row, size_t columns, size_t rows) {
    const size_t column = m_rows[row]->NumCells();
    // A growing cell takes the rows that exist from its own to the last; AddRow adds the later
    // ones.
    const size_t end_row = rows ? row + rows : NumRows();
    // The whole span is checked before anything changes, so an exception leaves the table as it
    // was. If column 1 is taken from above and column 0 is free, a cell of 2 columns begins at
    // column 0 and fails at column 1.
    for (size_t r = row; r < end_row; ++r)
        for (size_t c = column; c < column + columns; ++c)
            VNX_CHECK_AS(LayoutException, !FindSlot(c, r),
                         "horizontal span interferes with existing vertical table span");

    auto& cell = Resources().Make<SimpleTableCell>(Resources(), *this, column, row, columns, rows);
    // Widens the table where needed, so that each column of the cell has a width to ask for.
    SetNumColumns(column + columns);
    for (size_t r = row; r < end_row; ++r)
        for (size_t c = column; c < column + columns; ++c)
            Slot(c, r) = &cell;
    return cell;
}

// Enlarges the grid up to the slot, with null in the new ones. The reference holds only until the
// next call, which may move the storage.
SimpleTableCell*& SimpleTable::Slot(size_t column, size_t row) {
    if (row >= m_slots.size())
        m_slots.resize(row + 1);
    if (column >= m_slots[row].size())
        m_slots[row].resize(column + 1);
    return m_slots[row][column];
}

// Unlike Slot, leaves the grid as it is, and unlike GetCell, also sees spans that reach into rows
// still to be added.
SimpleTableCell* SimpleTable::FindSlot(size_t column, size_t row) const {
    return row < m_slots.size() && column < m_slots[row].size() ? m_slots[row][column] : nullptr;
}

SimpleTableCell* SimpleTable::GetCell(size_t column, size_t row) const {
    // A row that hasn't been added gives null, even where a span has claimed its slots.
    return row < NumRows() ? FindSlot(column, row) : nullptr;
}

void SimpleTable::SetNumRows(size_t count) {
    while (NumRows() < count)
        AddRow();
}

// A smaller count changes nothing, so existing cells keep their columns. New columns have a width
// of 0 until one is set.
void SimpleTable::SetNumColumns(size_t count) { m_widths.resize(std::max(count, NumColumns())); }

double SimpleTable::ColumnWidth(size_t column) const {
    VNX_CHECK_AS(LayoutException, column < NumColumns(), "Cannot get column width. Outside of range");
    return m_widths[column];
}

void SimpleTable::SetColumnWidth(size_t column, double width) {
    VNX_CHECK_AS(LayoutException, column < NumColumns(), "Cannot set column width Outside of range");
    m_widths[column] = width;
}

double SimpleTable::RowHeight(size_t row) const {
    VNX_CHECK_AS(LayoutException, row < NumRows(), "Cannot get row height. Outside of range");
    return m_heights[row];
}

void SimpleTable::SetRowHeight(size_t row, double height) {
    VNX_CHECK_AS(LayoutException, row < NumRows(), "Cannot set row height. Outside of range");
    m_heights[row] = height;
}

iMutableElement* SimpleTable::AsMutable(const PaginationCtx& ctx) {
    // The column widths are read here, once, while row heights and cells are looked up during
    // placement. This table must outlive the mutable one, which refers to it.
    auto& table = ctx.Make<MutableTable>(*this);
    table.SetNext(Next());
    return &table;
}

void SimpleTable::Describe(iDescriptionWriter& writer) const {
    writer.WriteText("Type", "iTable");
    m_default_cell_style.Describe(*writer.AddChild("DefaultCellStyle"));
    writer.WriteDouble("SpaceBefore", m_space_before);
    writer.WriteDouble("SpaceAfter", m_space_after);
    writer.WriteDouble("CellSpacing", m_cell_spacing);
    writer.WriteDouble("LeftIndent", m_left_indent);
    writer.WriteInt("NumColumns", static_cast<int32_t>(NumColumns()));
    writer.WriteInt("NumRows", static_cast<int32_t>(NumRows()));
    DescribeBorder(writer);
    writer.WriteText("HorizontalAlignment", GetName(m_horizontal_alignment));
    iContentNode::Describe(writer);
}

}  // namespace vnx::Layout
