#pragma once

#include "Common/Matrix2D.h"

namespace vnx::PDF {

class Shading;
class Surface;

/// How a shading is to be painted.
struct ShadingFill {
    Common::Matrix2D matrix;        ///< from the space of the shading to device pixels
    bool paint_whole_clip = true;   ///< otherwise the shape that the surface holds
    bool paint_background = false;  ///< the shading's Background, if any, where it has no colour of its own
    bool overprint = false;
    int overprint_mode = 0;
};

/// Paints a shading. Blend mode, soft mask and opacity are already set in the surface's `PixFmt`; the
/// `PixFmt::PaintScope` is opened here. The surface's shape may be gone afterwards.
void FillShading(Surface& surface, const Shading& shading, const ShadingFill& fill);

}  // namespace vnx::PDF
