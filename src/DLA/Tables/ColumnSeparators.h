#pragma once

#include <span>
#include <vector>

#include "DLA/Regions/TextRegions.h"

/// Gaps between texts that may separate the columns of a table: boxes from left to right, the border at x1. Each
/// function erases those that the table's rows contradict.
namespace vnx::DLA {

using TextRows = std::vector<std::vector<TextSegment*>>;

std::vector<CommonRect> GetBoxes(std::span<TextSegment* const> lines);

/// Those that cut more numbers than stand in a column beside them.
void DropSeparatorsCrossingNumbers(std::vector<CommonRect>& separators, const TextRows& rows);
/// Those that cut many lines, or have no numbers beside them. The search ends where numbers stand on both sides.
void DropWeakSeparators(std::vector<CommonRect>& separators, const TextRows& rows);
/// Those that no row needs: in none do two lines stand alone on either side. `keeps_uncrossed` spares those that cut no
/// line.
void PruneColumnSeparators(std::vector<CommonRect>& separators, const TextRows& rows, bool keeps_uncrossed);

/// Whether numbers stand side by side between two of them in half of the rows: rules may part only groups of columns,
/// or end at the first head.
bool HoldColumnsBetween(const std::vector<CommonRect>& separators, const TextRows& rows);

/// Moves those that cut a text although there is room beside it: a lone number close to its head.
void MoveSeparatorsOffTexts(std::vector<CommonRect>& separators, const TextRows& rows);
/// Erases those between a head and its column, where the two stand side by side: left-aligned heads over right-aligned
/// numbers, say, or centred ones over short names. Where columns are close, the numbers of one may stand below the next
/// head; then the separators move.
void JoinHeadsWithColumns(std::vector<CommonRect>& separators, const TextRows& rows);

}  // namespace vnx::DLA
