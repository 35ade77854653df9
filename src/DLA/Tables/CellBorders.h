#pragma once

#include <span>
#include <vector>

#include "DLA/Regions/Graphics.h"
#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// What is drawn between the cells of a table.
struct CellBorders {
    std::vector<CommonRect> horizontal, vertical;
    std::vector<std::vector<CommonRect>> at_rows;  ///< The horizontal ones by row separator.
};

/// Where rules or shading part the rows of a table, all between two borders is one row, however many lines its cells
/// have: the separators within go. `rows` are those that the texts tell, with the rules. Without borders, the rows
/// stay.
CellBorders FindCellBorders(const PathGroup& rules, const TextLineGroup& table, std::span<const CommonRect> columns,
                            std::vector<CommonRect>& rows);

}  // namespace vnx::DLA
