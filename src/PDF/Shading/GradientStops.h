#pragma once

#include <vector>

#include "Common/ColorPt.h"
#include "PDF/Shading/Shading.h"

namespace vnx::PDF {

/// A colour on the way of an axial or radial shading.
struct GradientStop {
    double position;  ///< from 0 at the start of the way to 1 at its end
    ColorPt rgb;
};

struct Circle {
    double x = 0, y = 0, radius = 0;
};

/// The way of a radial shading's colours, the larger circle last, as gradients of other formats have it.
struct GradientCircles {
    explicit GradientCircles(const Shading& shading);

    /// By how much the larger circle reaches around the smaller one everywhere; negative when it doesn't.
    double GetMargin() const;

    Circle inner, outer;
    bool is_reversed;  ///< against the shading
};

/// The colours between which a straight transition shows what the shading does, from position 0 to 1. There are at most
/// 96 of them: programs that read gradients stop at a hundred, and four are left for what lies beyond the ends.
std::vector<GradientStop> FindGradientStops(const Shading& shading, bool is_reversed = false);

}  // namespace vnx::PDF
