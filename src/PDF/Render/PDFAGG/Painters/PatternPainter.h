#pragma once

#include "PDF/GState.h"

namespace vnx::PDF {

class Surface;

/// Paints the surface's shape with the shading or tiling pattern that `state` has for `side`.
/// Blend mode, soft mask and opacity are already set in the surface's `PixFmt`.
void FillPattern(Surface& surface, const GState& state, GState::Side side);

}  // namespace vnx::PDF
