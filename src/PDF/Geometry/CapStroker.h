#pragma once

#include "PDF/Geometry/DashPattern.h"

namespace vnx::PDF {

/// Outlines strokes that PDF can't express: those with different caps at the start, at the end and on the dashes, or
/// with triangles for caps. Figures without length show their caps.
struct CapStroker {
    enum Cap { e_butt_cap, e_square_cap, e_round_cap, e_triangle_cap };
    /// Beyond the limit, a miter is cut off.
    enum Join { e_miter_join, e_round_join, e_bevel_join };

    double width = 1;
    Cap start_cap = e_butt_cap;  ///< at the first point of the whole path
    Cap end_cap = e_butt_cap;    ///< at its last point
    Cap dash_cap = e_butt_cap;   ///< at every other end
    Join join = e_miter_join;
    double miter_limit = 4;
    double approximation_scale = 1;  ///< more gives finer arcs
    DashPattern dashes;

    /// Replaces `outline` by closed polygons, to be filled by the non-zero rule.
    void Stroke(const Polylines& path, Polylines& outline) const;
};

}  // namespace vnx::PDF
