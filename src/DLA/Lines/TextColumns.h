#pragma once

#include <vector>

#include "DLA/Grouping.h"
#include "DLA/Regions/Graphics.h"
#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// Columns that the content writes one after the other, each from its head to its foot: so columns of an index are told
/// from those of a table, which is written row by row.
class TextColumns {
public:
    TextColumns() = default;
    /// Takes the lines with their ids in the order of the content. What stands in a grid of rules, cell after cell, is
    /// no column, and lies as a whole in one or none.
    TextColumns(const Grouping<TextSegment>& lines, const Grouping<PathGroup>& table_grids);

    size_t size() const { return m_boxes.size(); }
    const CommonRect& GetBox(size_t column) const { return m_boxes[column]; }
    /// Which column holds the box; `size()` for none.
    size_t Find(const CommonRect& box) const;

private:
    /// The grid that holds most of the box, or the box itself.
    const CommonRect& GetFrame(const CommonRect& box) const;

    std::vector<CommonRect> m_boxes, m_grids;
};

}  // namespace vnx::DLA
