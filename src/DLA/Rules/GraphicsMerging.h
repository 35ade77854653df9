#pragma once

#include "DLA/Grouping.h"
#include "DLA/Regions/Graphics.h"

/// Rules and areas often reach us in pieces: a border as one stroke for each cell, a frame as four lines.
namespace vnx::DLA {

/// Joins the pieces of horizontal and of vertical lines, and lets lines that end next to a crossing line reach across
/// it. Dots only extend lines. The lines come after all other segments.
Grouping<PathSegment> MergeLines(const Grouping<PathSegment>& segments);

/// Areas that touch or contain each other, from above.
Grouping<PathGroup> MergeFilledPaths(Grouping<PathNode>& areas);
Grouping<ImageGroup> MergeImages(Grouping<Image>& images);

/// Lines that cross or meet, such as all rules of a table. Chords of curves are in no group.
Grouping<PathGroup> ConnectSegments(Grouping<PathSegment>& segments);

}  // namespace vnx::DLA
