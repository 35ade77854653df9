#pragma once

#include "DLA/Tables/ColumnSeparators.h"

/// Where one row of a table ends and the next begins: boxes with the border at y1, from below.
namespace vnx::DLA {

/// A row for each line of text.
std::vector<CommonRect> SeparateRowsPerLine(const TextRows& lines, const CommonRect& table);
/// Lines make one row while they go on with the texts of its cells.
std::vector<CommonRect> SeparateRowsByCells(const TextRows& lines, const CommonRect& table,
                                            std::span<const CommonRect> column_separators);

}  // namespace vnx::DLA
