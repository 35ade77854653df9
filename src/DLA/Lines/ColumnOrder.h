#pragma once

#include "DLA/Grouping.h"
#include "DLA/Regions/TextRegions.h"

namespace vnx::DLA {

/// The ids of lines follow the content. Where that draws columns of text row by row, they change as if it had drawn one
/// column after the other.
void NumberByColumns(Grouping<TextSegment>& lines);

}  // namespace vnx::DLA
