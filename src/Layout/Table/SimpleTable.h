#pragma once

#include "Layout/SimpleBox.h"
#include "Layout/Text/SimpleParagraphStyle.h"

namespace vnx::Layout {

class SimpleTable;

/// A cell may cover several columns and rows. Its size is that of these columns and rows, and so are its setters: they
/// set the first column's width and the first row's height.
class SimpleTableCell final : public SimpleBox {
public:
    SimpleTableCell(ResourceProvider& resources, SimpleTable& table, size_t column, size_t row, size_t column_span,
                    size_t row_span)
        : SimpleBox(resources),
          m_table(table),
          m_column(column),
          m_row(row),
          m_column_span(column_span),
          m_row_span(row_span) {}

    size_t GetColumn() const { return m_column; }
    size_t GetRow() const { return m_row; }
    size_t ColumnSpan() const { return m_column_span; }
    size_t RowSpan() const;

    double GetWidth() const override;
    double GetHeight() const override;
    void SetWidth(double width) override;
    void SetHeight(double height) override;

    /// Whether it goes on into each row that is added.
    bool IsGrowing() const { return m_row_span == 0; }
    void FinalizeVMergedCell();

    void Describe(iDescriptionWriter& writer) const override;

private:
    SimpleTable& m_table;
    const size_t m_column, m_row;
    const size_t m_column_span;
    size_t m_row_span;  // 0: grows
};

class SimpleTableRow final : public iContentNode {
public:
    SimpleTableRow(ResourceProvider& resources, SimpleTable& table, size_t index)
        : iContentNode(resources), m_table(table), m_index(index) {}

    // Each adds a cell behind those that reach into this row already, and throws when there is no room for its span.

    SimpleTableCell& AddCell() { return AddCell(1, 1); }
    SimpleTableCell& AddHMergedCell(size_t columns);
    SimpleTableCell& AddVMergedCell(size_t columns, size_t rows);
    /// Goes on into each row that is added, until it is finalised.
    SimpleTableCell& BeginVMergedCell(size_t columns);
    /// Returns the cell, or null when none grows there.
    SimpleTableCell* FinalizeVMergedCell(size_t column);

    SimpleTableCell* GetCell(size_t column) const;
    /// Up to the first empty column.
    size_t NumCells() const;
    /// Adds cells, but removes none.
    void SetNumCells(size_t count);

    SimpleBoxBorder& GetBorder() { return m_border; }  ///< only stored

    /// A row is placed by its table.
    iMutableElement* AsMutable(const PaginationCtx& ctx) override;
    void Describe(iDescriptionWriter& writer) const override;

private:
    SimpleTableCell& AddCell(size_t columns, size_t rows);

    SimpleTable& m_table;
    const size_t m_index;
    SimpleBoxBorder m_border;
};

class SimpleTable final : public iContentNode {
public:
    /// The style for what cells hold begins as `style`, without what belongs to the paragraph around.
    SimpleTable(ResourceProvider& resources, const SimpleParagraphStyle& style);

    SimpleParagraphStyle& GetDefaultCellStyle() const { return m_default_cell_style; }
    SimpleBoxBorder& GetBorder() { return m_border; }
    const SimpleBoxBorder& GetBorder() const { return m_border; }
    ContentAlignment GetHorizontalAlignment() const { return m_horizontal_alignment; }
    void SetHorizontalAlignment(ContentAlignment alignment) { m_horizontal_alignment = alignment; }

    // In points
    double GetSpaceBefore() const { return m_space_before; }  ///< only stored, like the space after
    double GetSpaceAfter() const { return m_space_after; }
    double GetLeftIndent() const { return m_left_indent; }
    double GetCellSpacing() const { return m_cell_spacing; }
    void SetSpaceBefore(double space) { m_space_before = space; }
    void SetSpaceAfter(double space) { m_space_after = space; }
    void SetLeftIndent(double indent) { m_left_indent = indent; }
    void SetCellSpacing(double spacing) { m_cell_spacing = spacing; }

    SimpleTableRow& AddRow();
    SimpleTableRow* GetRow(size_t index) const { return index < m_rows.size() ? m_rows[index] : nullptr; }
    SimpleTableCell* GetCell(size_t column, size_t row) const;

    // Rows and columns are only added.
    size_t NumRows() const { return m_rows.size(); }
    size_t NumColumns() const { return m_widths.size(); }
    void SetNumRows(size_t count);
    void SetNumColumns(size_t count);

    double ColumnWidth(size_t column) const;
    void SetColumnWidth(size_t column, double width);
    double RowHeight(size_t row) const;
    void SetRowHeight(size_t row, double height);

    iMutableElement* AsMutable(const PaginationCtx& ctx) override;
    void Describe(iDescriptionWriter& writer) const override;

private:
    friend class SimpleTableRow;

    /// Behind the cells of that row. With 0 rows it grows.
    SimpleTableCell& AddCell(size_t row, size_t columns, size_t rows);
    SimpleTableCell*& Slot(size_t column, size_t row);
    SimpleTableCell* FindSlot(size_t column, size_t row) const;

    SimpleParagraphStyle& m_default_cell_style;
    SimpleBoxBorder m_border;
    double m_space_before = 0;
    double m_space_after = 0;
    double m_left_indent = 0;
    double m_cell_spacing = 0;
    ContentAlignment m_horizontal_alignment = AlignmentBegin;
    std::vector<SimpleTableRow*> m_rows;
    std::vector<double> m_widths;
    std::vector<double> m_heights;
    std::vector<std::vector<SimpleTableCell*>>
        m_slots;  // by row, and by column; spans reach beyond the rows that are there
};

}  // namespace vnx::Layout
