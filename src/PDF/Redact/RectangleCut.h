#pragma once

#include "Common/CommonRect.h"
#include "Common/Polygon.h"

namespace vnx::PDF::Redact {

// What of a figure lies around a rectangle or within it. Its outlines may cross themselves and each other: every point
// that stays keeps its winding number, so the same rule fills the result. The time grows with the points, not with the
// crossings, of which a hostile file can make billions.

Common::Outlines CutOutside(const Common::Outlines& figure, const CommonRect& rect);
Common::Outlines CutInside(const Common::Outlines& figure, const CommonRect& rect);

/// Whether an outline runs through the rectangle, or the figure covers it.
bool ReachesInto(const Common::Outlines& figure, Common::PolygonFill fill, const CommonRect& rect);

}  // namespace vnx::PDF::Redact
