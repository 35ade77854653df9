#pragma once

#include "DLA/Grouping.h"
#include "DLA/Regions/Graphics.h"

namespace vnx::DLA {

/// Finds the groups of connected lines that are grids of a table: a frame with at least one more horizontal line, where
/// all lines inside hang on the frame or on each other.
Grouping<PathGroup> DetectTableGrids(const Grouping<PathGroup>& connected_lines);

}  // namespace vnx::DLA
