#pragma once

#include "Common/CancelFlag.h"
#include "PDF/Text/Layout/TextBlocks.h"

namespace vnx::PDF {

/// Joins into lines, and then into paragraphs, the blocks of one orientation that the content drew apart.
/// Leaves them sorted from the top down, and from the left among those of one height.
void MergeBlocks(std::vector<Block*>& blocks, BlockArena& arena, bool removes_repeats,
                 const Common::CancelFlag* cancel);

}  // namespace vnx::PDF
