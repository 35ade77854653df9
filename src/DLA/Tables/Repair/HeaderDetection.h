#pragma once

#include "DLA/Tables/Table.h"

namespace vnx::DLA {

/// Finds the rows of a table that head its columns, and sets their flags.
void DetectHeaders(Table& table);

}  // namespace vnx::DLA
