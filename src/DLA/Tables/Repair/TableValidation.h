#pragma once

#include <memory>
#include <vector>

#include "DLA/Grouping.h"
#include "DLA/Regions/Graphics.h"
#include "DLA/Tables/Table.h"

namespace vnx::DLA {

/// Mends the tables among a page's regions: cuts them where a second header begins, and corrects their columns, their
/// lines and what header cells span. `table_grids` are frames with lines inside, `table_rules` what is drawn in each
/// table.
void ValidateTables(std::vector<std::shared_ptr<Region>>& regions, Grouping<TextSegment>& text_lines,
                    const Grouping<PathGroup>& table_grids, Grouping<PathGroup>& table_rules);

}  // namespace vnx::DLA
