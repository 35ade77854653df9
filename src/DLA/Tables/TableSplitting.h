#pragma once

#include <vector>

#include "DLA/Tables/Table.h"

namespace vnx::DLA {

/// Cuts what may be a table between lines whose fonts differ in size.
std::vector<Table> SplitTableAtFontChange(const TextLineGroup& candidate);
/// Cuts it further, until no piece has lines above whose columns clash with those below.
std::vector<Table> SplitTableAtColumnChange(Table table);

}  // namespace vnx::DLA
