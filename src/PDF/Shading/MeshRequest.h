#pragma once

#include <algorithm>

#include "Common/CommonRect.h"
#include "Common/Matrix2D.h"

namespace vnx::PDF::Shd {

/// Where and how finely patches are going to be drawn.
struct MeshRequest {
    Common::Matrix2D matrix;  ///< from the shading's space to pixels
    CommonRect clip;          ///< in pixels, normalised
    double tolerance = 1;     ///< in pixels
    bool resolve_folds = false;

    /// Whether a normalised box in pixels shares some area with the clip.
    bool Shows(const CommonRect& box) const {
        return std::max(box.x1, clip.x1) < std::min(box.x2, clip.x2) &&
               std::max(box.y1, clip.y1) < std::min(box.y2, clip.y2);
    }

    /// Whether a tessellation for the one does for the other: they differ by a shift or in the clip at most.
    bool IsAsFineAs(const MeshRequest& other) const {
        return matrix.m_a == other.matrix.m_a && matrix.m_b == other.matrix.m_b && matrix.m_c == other.matrix.m_c &&
               matrix.m_d == other.matrix.m_d && tolerance == other.tolerance && resolve_folds == other.resolve_folds;
    }

    bool operator==(const MeshRequest&) const = default;
};

}  // namespace vnx::PDF::Shd
