#pragma once

#include "DLA/Graph.h"
#include "DLA/Lines/TextColumns.h"
#include "DLA/Regions/Graphics.h"
#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// Groups the lines by the segments that their words lie in. Where a segment mixes whole lines with rows of several
/// columns, its pieces and columns become groups of their own, and none reaches from one of `columns` into another.
/// Each line is in exactly one group. One of the `rules` that is as wide as a group parts it, as that below a caption.
Grouping<TextLineGroup> TransferSegments(const Grouping<TextSegment>& segments, Grouping<TextSegment>& lines,
                                         const TextColumns& columns, const Grouping<PathSegment>& rules);

/// A block's neighbour is whoever has a line beside one of its lines, as often as that happens.
Graph<TextLineGroup> BuildSegmentGraph(Grouping<TextLineGroup>& blocks, const Graph<TextSegment>& line_graph);

/// Copies of the blocks that are running text, labelled as paragraphs.
Grouping<TextLineGroup> DetectParagraphs(Grouping<TextLineGroup>& blocks, const Graph<TextLineGroup>& block_graph);

}  // namespace vnx::DLA
