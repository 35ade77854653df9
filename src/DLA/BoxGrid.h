#pragma once

#include <span>
#include <vector>

#include "Common/Boxes.h"

namespace vnx::DLA {

/// The boxes of a page, filed by the cells of a grid that they touch: who looks for what is near a box looks at few
/// others.
class BoxGrid {
public:
    /// An empty one has room for the boxes, and the caller adds those that count, in their order. They must outlive it.
    explicit BoxGrid(std::span<const CommonRect> boxes, bool is_empty = false);
    void Add(uint32_t place);

    /// Columns and rows of cells, both ends included.
    struct Range {
        int column1, row1, column2, row2;
    };
    Range GetRange(const CommonRect& box) const;
    const std::vector<uint32_t>& GetCell(int row, int column) const { return m_cells[GetPlace(row, column)]; }

    /// The places of all added boxes that touch this one, ascending.
    std::vector<uint32_t> FindTouching(const CommonRect& box) const;

    int GetColumnCount() const { return m_column_count; }
    int GetRowCount() const { return m_row_count; }
    double GetColumnWidth() const { return m_bounds.Width() / m_column_count; }
    double GetRowHeight() const { return m_bounds.Height() / m_row_count; }

private:
    /// A page full of boxes as large as the page still takes only some megabytes.
    static constexpr double e_max_columns = 32, e_few_rows = 32;

    size_t GetPlace(int row, int column) const { return static_cast<size_t>(row * m_column_count + column); }

    std::span<const CommonRect> m_boxes;
    CommonRect m_bounds;
    int m_column_count, m_row_count;
    std::vector<std::vector<uint32_t>> m_cells;
};

}  // namespace vnx::DLA
