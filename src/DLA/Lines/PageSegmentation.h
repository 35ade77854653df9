#pragma once

#include "DLA/Graph.h"
#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// Groups words that stand close to each other: lines of even spacing, and what stands beside them. Each word is in
/// exactly one group. `rotation` is the angle of most words.
Grouping<TextSegment> SegmentPage(Grouping<TextNode>& nodes, const Graph<TextNode>& graph, double rotation);

}  // namespace vnx::DLA
