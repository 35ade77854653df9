#pragma once

#include <span>

#include "DLA/Grouping.h"
#include "DLA/Regions/Graphics.h"
#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// Finds the borders of tables against the paragraphs around them: tables take in head and side texts and further rows,
/// and give up titles and running text. Groups without lines are left out. `row_borders` are the horizontal rules and
/// edges of the page.
Grouping<TextLineGroup> ExpandTables(const Grouping<TextLineGroup>& paragraphs_and_tables,
                                     const Grouping<PathGroup>& table_grids,
                                     std::span<const CommonRect> row_borders = {});

/// For each table the lines and areas that are drawn in it. `FindCoveredGrid` finds them again.
Grouping<PathGroup> CollectTableRules(const Grouping<TextLineGroup>& groups, const Grouping<PathGroup>& segments,
                                      const Grouping<PathGroup>& filled_paths, const CommonRect& visible_area);

/// Mends lines of tables: an amount gets its "$" or "(" from the text before it, and lines that run across a gap
/// between two rules are cut there.
void RepairTableLines(Grouping<TextLineGroup>& groups, Grouping<TextSegment>& text_lines,
                      const Grouping<PathGroup>& table_rules);

/// Takes out of each table what its cells show to be none of it: a block of text beside it, turned labels at its sides,
/// notes below and above the numbers. `page_angle` is the angle of the page's text.
void CheckTableCells(Grouping<TextLineGroup>& groups, const Grouping<PathGroup>& table_grids,
                     const Grouping<PathGroup>& table_rules, double page_angle);

}  // namespace vnx::DLA
