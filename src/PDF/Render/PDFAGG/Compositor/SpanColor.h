#pragma once

#include <array>
#include <cstdint>

namespace vnx::PDF {

inline constexpr int e_max_colorants = 32;

/// One source pixel: premultiplied channels, and the alpha directly after the last one in use.
/// The channels are those of the output (B, G, R; gray; or C, M, Y, K as 255 minus the ink) or, while spot colours are
/// simulated, the tints of the paint's own colorants in the order of its colour space. All zeros paints nothing.
using SpanColor = std::array<uint8_t, e_max_colorants + 1>;

/// x / 255 rounded to nearest, exact for 0 <= x <= 255 * 255.
constexpr int Div255(int x) { return (x + 128 + ((x + 128) >> 8)) >> 8; }

/// The product of two fractions of 255.
constexpr int Mul255(int a, int b) { return Div255(a * b); }

/// The alpha of one thing over another.
constexpr int UnionAlpha(int a, int b) { return a + b - Mul255(a, b); }

/// A fraction as the nearest byte. What lies outside 0 to 1 is clamped; not-a-number gives 0.
constexpr uint8_t ToByte(double x) { return x >= 1 ? 255 : x > 0 ? static_cast<uint8_t>(x * 255 + 0.5) : 0; }

/// The same, rounding down.
constexpr uint8_t TruncateToByte(double x) { return x >= 1 ? 255 : x > 0 ? static_cast<uint8_t>(x * 255) : 0; }

}  // namespace vnx::PDF
