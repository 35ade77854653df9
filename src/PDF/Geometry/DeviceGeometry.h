#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Common/Boxes.h"
#include "Common/CommonRect.h"
#include "Common/Matrix2D.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF/Geometry/PixelBox.h"

namespace vnx::PDF {

/// Four corners in the order of a closed path: x0, y0 ... x3, y3.
using Quad = std::array<double, 8>;

/// The operators (`PathData::PathSegmentType`) and coordinates of a path that lives elsewhere.
struct PathView {
    std::span<const uint8_t> operators;
    std::span<const double> points;
};

/// The corners (x1, y1), (x2, y1), (x2, y2), (x1, y2), transformed.
Quad TransformCorners(const CommonRect& rect, const Common::Matrix2D& mtx);
CommonRect QuadBounds(const Quad& quad);
bool IsAxisAligned(const Quad& quad);

/// The bounding box of a transformed rectangle.
inline CommonRect TransformRect(const CommonRect& rect, const Common::Matrix2D& mtx) {
    return TransformRectBBox(mtx, rect);
}

/// The pixels that a normalised rectangle touches, as far as they lie within `limit`.
PixelBox RoundOut(const CommonRect& rect, const PixelBox& limit);
CommonRect ToRect(const PixelBox& box);

/// False for a matrix that flattens the plane or holds something that is not a finite number.
bool IsInvertible(const Common::Matrix2D& mtx);

/// How much a matrix magnifies: the length of the image of the unit diagonal.
double GetTransformScale(const Common::Matrix2D& mtx);
/// The same for a device matrix, measured along its rows.
double GetZoom(const Common::Matrix2D& device_mtx);

}  // namespace vnx::PDF
