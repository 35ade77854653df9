#pragma once

#include "DLA/Tables/Expansion/WorkingList.h"

namespace vnx::DLA {

/// Running text within tables becomes paragraphs, with the rows around it that have no other columns. What follows is a
/// table of its own.
void SplitAtFullWidthRows(WorkingList& list);
/// So do the titles above tables.
void PeelTitleRows(WorkingList& list);

}  // namespace vnx::DLA
