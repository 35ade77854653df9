#pragma once

#include "DLA/Regions/Graphics.h"
#include "DLA/Tables/Table.h"

/// Cells, those of headers above all, that belong to more or to other columns than their texts touch. All need
/// `ClassifyCells` and `ComputeColumnGaps`.
namespace vnx::DLA {

/// A text alone above a rule spans the columns that the rule spans.
void ApplyRuleSpans(Table& table, const PathGroup& rules);

// These are for numeric tables.

/// Texts in one cell that stand on both sides of a gap get a cell each.
void SplitHeaderCellsAtGaps(Table& table);
/// Headers that stand in the middle between two columns of numbers span both. Needs `ComputeColumnAlignment`.
void ExtendHeaderSpansByAlignment(Table& table);
/// The same for the widest column, where it is the first of numbers or the one before.
void SplitWideTextColumn(Table& table);

}  // namespace vnx::DLA
