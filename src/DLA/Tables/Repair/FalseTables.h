#pragma once

#include "DLA/Tables/Table.h"

namespace vnx::DLA {

/// Whether the texts only happen to stand in rows and columns: those of a program, the words of widely justified lines,
/// or the numbers at the axis of a chart.
bool IsFalseTable(const Table& table);

}  // namespace vnx::DLA
