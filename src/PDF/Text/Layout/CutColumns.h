#pragma once

#include <vector>

#include "PDF/Text/Layout/TextBlocks.h"

namespace vnx::PDF {

/// Where the content draws columns row by row, lines run across them. Takes such lines out of the blocks, and with them
/// what stands around them in the same columns. Returns the lines of each column from the top down.
std::vector<std::vector<Block*>> CutColumns(std::vector<Block*>& blocks, BlockArena& arena);

}  // namespace vnx::PDF
