#pragma once

#include "Common/Matrix2D.h"

namespace vnx::DLA {

/// How a page shows a picture: turned by right angles, mirrored, or both. Of a slanted picture, the nearest of these.
struct ImageOrientation {
    /// The matrix maps the unit square to the picture's place on the displayed page.
    explicit ImageOrientation(const Common::Matrix2D& matrix);

    bool IsUpright() const { return !swaps_axes && !mirrors_x && !mirrors_y; }

    bool swaps_axes;  ///< rows become columns: the first row the first column
    bool mirrors_x;   ///< from left to right, after that
    bool mirrors_y;
};

}  // namespace vnx::DLA
