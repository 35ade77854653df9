#pragma once

#include "DLA/Regions/Graphics.h"
#include "DLA/Tables/Table.h"

namespace vnx::DLA {

/// Where the content has the lines of several heads in turn, each is a row so far. They become one. Headings over
/// several columns keep theirs, and so does what stands above a rule. `rules` may be null.
void JoinHeadLines(Table& table, const PathGroup* rules);

}  // namespace vnx::DLA
