#pragma once

#include <map>

#include "Layout/PaginationContext.h"
#include "Layout/Table/SimpleTable.h"

namespace vnx::Layout {

/// A table on its way onto pages, row by row. A row that doesn't fit goes on in the next region with what its cells
/// have left.
class MutableTable final : public iMutableElement {
public:
    explicit MutableTable(const SimpleTable& table);

    void PlaceContent(const PaginationCtx& ctx, ResultBox& result) override;

private:
    /// A cell whose last row is being placed. Its content waits for the height of that row.
    struct PlacedCell {
        const SimpleTableCell* cell;
        ResultBox content;  ///< invalid when there is none in this region
    };

    int32_t GetWidth(const SimpleTableCell& cell) const;
    bool EndsInThisRow(const SimpleTableCell& cell) const;
    SimpleBoxBorder GetBorder(const SimpleTableCell& cell) const;

    bool PlaceRow(const PaginationCtx& ctx, ResultBox& result);
    bool PlaceCell(const PaginationCtx& ctx, PlacedCell& placed);
    void FinishCell(const SimpleTableCell& cell, int32_t bottom, ResultBox& content, ResultBox& result);

    const SimpleTable& m_table;
    const int32_t m_spacing;
    std::vector<int32_t> m_edges;  // where each column begins, and where one more would

    size_t m_row = 0;
    bool m_is_row_begun = false;                                 // in an earlier region
    std::map<const SimpleTableCell*, iContentElement*> m_rests;  // of cells that are begun; null: nothing is left

    // In this region
    int32_t m_left = 0;
    int32_t m_bottom = 0;
    std::map<const SimpleTableCell*, int32_t> m_tops;  // of cells that aren't finished
};

}  // namespace vnx::Layout
