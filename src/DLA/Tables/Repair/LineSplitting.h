#pragma once

#include "DLA/Grouping.h"
#include "DLA/Tables/Table.h"

namespace vnx::DLA {

/// Cuts lines that run across a gap between columns into an empty cell. The parts take the places of the lines in the
/// table and among the page's lines. Needs `ComputeColumnGaps`.
void SplitLinesAtColumnGaps(Table& table, Grouping<TextSegment>& text_lines);

}  // namespace vnx::DLA
