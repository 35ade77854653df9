#pragma once

#include <vector>

#include "Common/Point.h"

namespace vnx::Common {

/// The closed outlines of one figure, holes among them. The last point of each is joined with its first.
using Outlines = std::vector<std::vector<Point>>;

enum class PolygonOperation { e_union, e_difference, e_intersection, e_exclusive_or };
enum class PolygonFill { e_non_zero, e_even_odd };

/// Combines the areas of two figures, each by its own rule. The result has no crossings, and holes run the other way
/// round, so either rule fills it alike. The union with an empty figure joins the outlines of one; that takes far less
/// time than adding them one by one. Points are exact to a billionth of the figures' size, and must be finite.
Outlines CombinePolygons(PolygonOperation operation, const Outlines& a, const Outlines& b,
                         PolygonFill fill_a = PolygonFill::e_non_zero, PolygonFill fill_b = PolygonFill::e_non_zero);

}  // namespace vnx::Common
