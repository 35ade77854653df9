#pragma once

#include "Common/CancelFlag.h"
#include "PDF/Text/Layout/TextBlocks.h"

namespace vnx::PDF {

/// Puts blocks, which are sorted from the top down, into reading order: each flow goes down one column.
/// After a cancel, the blocks that are left make one last flow.
void BuildFlows(std::span<Block* const> blocks, std::vector<TextBlockList>& flows, const Common::CancelFlag* cancel);

}  // namespace vnx::PDF
