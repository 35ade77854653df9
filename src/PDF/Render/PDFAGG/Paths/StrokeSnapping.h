#pragma once

#include <vector>

#include "PDF/Geometry/DeviceGeometry.h"

namespace vnx::PDF {

/// Moves the horizontal and vertical segments of a device path so that a stroke of a whole number of pixels along
/// them has sharp edges. When there is any, `width` becomes that number, and the result is true.
bool SnapStroke(const PathView& path, std::vector<double>& snapped_points, double& width);

}  // namespace vnx::PDF
