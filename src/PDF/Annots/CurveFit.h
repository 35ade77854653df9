#pragma once

#include <array>
#include <span>
#include <vector>

#include "Common/Export.h"
#include "Common/Point.h"

namespace vnx::PDF::Annots {

/// Start, first control point, second control point, end.
using BezierSegment = std::array<Point, 4>;

/// Appends a chain of curves from the first sample to the last, of which there must be two at least. The square of
/// each sample's distance from the chain stays below `error`.
VNX_API void FitCurve(std::span<const Point> samples, double error, std::vector<BezierSegment>& segments);

}  // namespace vnx::PDF::Annots
