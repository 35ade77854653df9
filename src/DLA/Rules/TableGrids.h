#pragma once

#include "DLA/Grouping.h"
#include "DLA/Regions/Graphics.h"
#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// Finds the groups of connected lines that are grids of a table: a frame with at least one more horizontal line, where
/// all lines inside hang on the frame or on each other.
Grouping<PathGroup> DetectTableGrids(const Grouping<PathGroup>& connected_lines);

/// Adds those of tables without vertical rules: horizontal rules or shaded rows of one width, between which the texts
/// stand in columns. `words` are the page's. Where the columns stand nearly as close as words, vertical `rules` are
/// added that part them.
void AddOpenGrids(Grouping<PathSegment>& rules, const Grouping<PathNode>& areas, const Grouping<TextNode>& words,
                  Grouping<PathGroup>& grids);

}  // namespace vnx::DLA
