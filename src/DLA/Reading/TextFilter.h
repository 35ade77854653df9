#pragma once

#include <vector>

#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// Text that was painted twice to look bold becomes bold; text inside a longer text goes, and so do rows of dots or
/// dashes. The ids are then 0, 1, 2... in the order of the content.
void FilterTextNodes(std::vector<TextNode>& nodes);

/// The angle that most nodes have; of equally frequent ones the smallest.
double DominantAngle(const std::vector<TextNode>& nodes);

}  // namespace vnx::DLA
