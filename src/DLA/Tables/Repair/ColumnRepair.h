#pragma once

#include "DLA/Tables/Table.h"

namespace vnx::DLA {

/// Corrects the columns of a numeric table: those that texts run across are joined, and one that holds only dashes
/// goes. A short label beside the first numbers gets a column of its own; true if there was one. There is none where
/// `rules`, which may be null, part the columns.
bool RepairColumns(Table& table, const PathGroup* rules);

}  // namespace vnx::DLA
