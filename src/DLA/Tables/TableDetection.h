#pragma once

#include "DLA/Graph.h"
#include "DLA/Regions/Graphics.h"
#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// Sorts the blocks of a page into paragraphs and tables, by their labels. Each grid of rules makes a table of all
/// blocks that it touches, or of their lines that are nearest to it. Of the others those are tables that aren't among
/// the `paragraphs`, and whose lines stand in rows and columns. Lines that hold several cells are cut.
Grouping<TextLineGroup> DetectTables(const Grouping<TextLineGroup>& paragraphs, const Grouping<TextLineGroup>& blocks,
                                     const Graph<TextLineGroup>& block_graph, const Grouping<PathGroup>& table_grids,
                                     Grouping<TextSegment>& text_lines);

}  // namespace vnx::DLA
