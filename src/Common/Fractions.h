#pragma once

#include <cstdint>

/// Colour components and opacities are fractions of 1, or as bytes fractions of 255.
/// What lies outside 0 to 1 is clamped, and NaN counts as 0.
namespace vnx {

constexpr double ClampUnit(double value) { return value > 0 ? (value < 1 ? value : 1) : 0; }

/// The nearest byte: 0.5 gives 128.
constexpr uint8_t ToByte(double value) {
    return value >= 1 ? 255 : value > 0 ? static_cast<uint8_t>(value * 255 + 0.5) : 0;
}

/// 0.5 gives 127. Returns every byte b from b / 255.0, but not from b * (1 / 255.0).
constexpr uint8_t TruncateToByte(double value) { return static_cast<uint8_t>(ClampUnit(value) * 255); }

/// x / 255 rounded to nearest, exact for 0 <= x <= 255 * 255.
constexpr int Div255(int x) { return (x + 128 + ((x + 128) >> 8)) >> 8; }

/// The product of two fractions of 255.
constexpr int Mul255(int a, int b) { return Div255(a * b); }

/// The gray of three bytes, as printers and image files get it.
constexpr uint8_t Luminance(int red, int green, int blue, int rounding = 128) {
    return static_cast<uint8_t>((77 * red + 150 * green + 29 * blue + rounding) >> 8);
}

}  // namespace vnx
