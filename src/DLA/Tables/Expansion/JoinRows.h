#pragma once

#include "DLA/Tables/Expansion/WorkingList.h"

namespace vnx::DLA {

/// Paragraphs take in what goes on beside them, such as the text behind a number or a label. Columns of text stay
/// apart, and so do notes and headings in the margin, and the titles of tables side by side.
void JoinRows(WorkingList& list);

}  // namespace vnx::DLA
