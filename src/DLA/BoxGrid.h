#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "Common/Boxes.h"
#include "DLA/StepBudget.h"

namespace vnx::DLA {

/// A page cut into columns and rows of cells.
struct PageCells {
    /// Both ends included.
    struct Range {
        int column1, row1, column2, row2;
    };
    /// The cells that a box touches. What lies outside belongs to the cells at the edge.
    Range GetRange(const CommonRect& box) const;
    size_t GetPlace(int row, int column) const {
        return static_cast<size_t>(row) * static_cast<size_t>(column_count) + static_cast<size_t>(column);
    }

    CommonRect bounds;
    int column_count = 1, row_count = 1;
};

/// The boxes of a page, filed by the cells of a grid that they touch: who looks for what is near a box looks at few
/// others.
class BoxGrid {
public:
    /// An empty one has room for the boxes, and the caller adds those that count, in their order. They must outlive it.
    explicit BoxGrid(std::span<const CommonRect> boxes, bool is_empty = false);
    void Add(uint32_t place);

    using Range = PageCells::Range;
    Range GetRange(const CommonRect& box) const { return m_page.GetRange(box); }
    const std::vector<uint32_t>& GetCell(int row, int column) const { return m_cells[m_page.GetPlace(row, column)]; }

    /// The places of all added boxes that touch this one, ascending.
    std::vector<uint32_t> FindTouching(const CommonRect& box) const;
    /// Whether the claim holds for one of the boxes in the cells that this one touches.
    template <typename Claim>
    bool HasAny(const CommonRect& box, const Claim& claim) const {
        const Range range = GetRange(box);
        for (int row = range.row1; row <= range.row2; ++row)
            for (int column = range.column1; column <= range.column2; ++column) {
                const std::vector<uint32_t>& cell = GetCell(row, column);
                const auto found = std::ranges::find_if(cell, [&](uint32_t place) { return claim(m_boxes[place]); });
                StepBudget::Spend(static_cast<size_t>(found - cell.begin()));
                if (found != cell.end())
                    return true;
            }
        return false;
    }

    int GetColumnCount() const { return m_page.column_count; }
    int GetRowCount() const { return m_page.row_count; }
    double GetColumnWidth() const { return m_page.bounds.Width() / m_page.column_count; }
    double GetRowHeight() const { return m_page.bounds.Height() / m_page.row_count; }

private:
    /// A page full of boxes as large as the page still takes only some megabytes.
    static constexpr double e_max_columns = 32, e_few_rows = 32;

    std::span<const CommonRect> m_boxes;
    PageCells m_page;
    std::vector<std::vector<uint32_t>> m_cells;
};

}  // namespace vnx::DLA
