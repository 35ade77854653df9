#pragma once

#include "DLA/Tables/Expansion/WorkingList.h"

namespace vnx::DLA {

/// Tables take in what belongs to them of the groups above, also where others lie between.
void ExpandUpward(WorkingList& list);
/// The same with the groups below.
void ExpandDownward(WorkingList& list);

}  // namespace vnx::DLA
