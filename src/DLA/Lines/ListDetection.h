#pragma once

#include "DLA/Graph.h"
#include "DLA/Regions/Graphics.h"
#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// Joins bullets and numbers that stand apart from their text with it, where several stand below each other. The ids of
/// the lines then have no gaps. `graph` links the lines with their neighbours.
void RefineLines(Grouping<TextSegment>& lines, const Graph<TextSegment>& graph,
                 const Grouping<PathSegment>& path_lines);

/// Whether "iv)" follows "iii)" or precedes it.
bool AreConsecutiveLabels(std::u16string_view a, std::u16string_view b);

}  // namespace vnx::DLA
