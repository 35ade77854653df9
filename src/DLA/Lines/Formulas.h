#pragma once

#include <vector>

#include "DLA/Grouping.h"
#include "DLA/Regions/Graphics.h"
#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// Formulas that stand between paragraphs and have several storeys: fractions, sums with their limits, matrices, large
/// roots. Read as lines of text they would fall into pieces. Their words and rules leave the page's.
std::vector<Cutout> TakeFormulas(Grouping<TextNode>& words, Grouping<PathSegment>& rules, double rotation);

}  // namespace vnx::DLA
