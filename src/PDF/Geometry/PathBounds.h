#pragma once

#include <cstdint>
#include <span>

#include "Common/CommonRect.h"
#include "Common/Export.h"
#include "Common/Matrix2D.h"

namespace vnx::PDF {

/// The box of all points of a path (see `PathData`), control points included.
/// False when the path has no point, or fewer coordinates than its operators need.
VNX_API bool CalcPathBBox(std::span<const double> points, std::span<const uint8_t> operators, CommonRect& box);

/// Whether the path has operators and all its segments are exactly horizontal or vertical.
VNX_API bool IsAxisAlignedPath(std::span<const double> points, std::span<const uint8_t> operators);

/// Whether the path is a single rectangle along the axes, however it is written.
VNX_API bool IsRectangularPath(std::span<const double> points, std::span<const uint8_t> operators);

/// Whether upright rectangles stay upright.
VNX_API bool KeepsRectangles(const Common::Matrix2D& matrix);

/// The normalised box of the four transformed corners.
VNX_API CommonRect TransformRectBBox(const Common::Matrix2D& matrix, const CommonRect& rect);

}  // namespace vnx::PDF
