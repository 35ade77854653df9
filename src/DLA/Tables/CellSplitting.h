#pragma once

#include "DLA/Grouping.h"
#include "DLA/Regions/TextRegions.h"

/// Lines of text that hold several cells of a table.
namespace vnx::DLA {

/// Cuts a line of the group at `x`, from where on its parts take its place. The right part, or null where a word is in
/// the way.
TextSegment* SplitLine(TextLineGroup& group, Grouping<TextSegment>& text_lines, TextSegment& line, double x);

/// Columns may stand as close as words.
void SplitCloseColumns(TextLineGroup& table, Grouping<TextSegment>& text_lines);

/// The same for what isn't known to be a table. The parts of a line follow each other in the content.
void SplitCandidates(Grouping<TextLineGroup>& candidates, Grouping<TextSegment>& text_lines);

}  // namespace vnx::DLA
