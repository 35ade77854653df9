#pragma once

#include <array>
#include <cstdint>

#include "Common/Fractions.h"
#include "PDF/Color/ColorSpace.h"

namespace vnx::PDF {

inline constexpr int e_max_colorants = ColorSpace::e_max_components;

/// One source pixel: premultiplied channels, and the alpha directly after the last one in use.
/// The channels are those of the output (B, G, R; gray; or C, M, Y, K as 255 minus the ink) or, while spot colours are
/// simulated, the tints of the paint's own colorants in the order of its colour space. All zeros paints nothing.
using SpanColor = std::array<uint8_t, e_max_colorants + 1>;

/// The alpha of one thing over another.
constexpr int UnionAlpha(int a, int b) { return a + b - Mul255(a, b); }

}  // namespace vnx::PDF
