#pragma once

#include "DLA/Graph.h"
#include "DLA/Regions/Graphics.h"
#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// Joins the words of each segment to lines. Their ids are 0, 1, 2... in the order of the content. A line of dashes
/// becomes a rule among `path_lines`. `rotation` is the angle of most words; rules outside `visible_area` are ignored.
Grouping<TextSegment> CombineTextRuns(const Grouping<TextSegment>& segments, Grouping<TextNode>& nodes,
                                      const Graph<TextNode>& graph, Grouping<PathSegment>& path_lines, double rotation,
                                      const CommonRect& visible_area);

}  // namespace vnx::DLA
