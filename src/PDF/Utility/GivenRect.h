#pragma once

#include <cmath>

#include "Common/CommonRect.h"
#include "Common/Exception.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

/// For a rectangle that a caller gives. No file can hold infinite corners: they would come back as 0.
inline void RequireFinite(const CommonRect& rect) {
    constexpr double e_largest = 1e38;
    for (const double corner : {rect.x1, rect.y1, rect.x2, rect.y2})
        VNX_CHECK(std::abs(corner) <= e_largest, "The rectangle is not finite");
}

inline void PutGivenRect(SDF::Obj& dict, SDF::DictKey key, const CommonRect& rect) {
    RequireFinite(rect);
    dict.PutRect(key, rect.x1, rect.y1, rect.x2, rect.y2);
}

}  // namespace vnx::PDF
