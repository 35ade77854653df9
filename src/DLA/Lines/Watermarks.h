#pragma once

#include "DLA/Grouping.h"
#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// Large text that runs across other words, such as "DRAFT" over a table: as one of the page's lines it would mix the
/// rows that it crosses. Its words leave the page's. `rotation` is the angle of most words.
Grouping<TextNode> TakeWatermarks(Grouping<TextNode>& words, double rotation);

}  // namespace vnx::DLA
