#pragma once

#include "PDF/Render/PDFAGG/Painters/PathPainter.h"

namespace vnx::PDF {

/// Paints the surface's shape with the shading or tiling pattern that `state` has for `op`.
/// Blend mode, soft mask and opacity are already set in the surface's `PixFmt`.
void FillPattern(Surface& surface, const GState& state, PaintOp op);

}  // namespace vnx::PDF
