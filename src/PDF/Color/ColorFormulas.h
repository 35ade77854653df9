#pragma once

#include <cstddef>
#include <cstdint>

/// How colours convert without colour management. `in` and `out` may always be the same.
namespace vnx::PDF::Color {

/// Not clamped.
inline double RGBToGray(const double* in) { return 0.587 * in[1] + 0.299 * in[0] + 0.114 * in[2]; }

double CMYKToGray(const double* in);

/// What the three inks have in common becomes black.
void RGBToCMYK(const double* in, double* out);

/// Interpolates between what the sixteen combinations of full inks look like in print.
void CMYKToRGB(const double* in, double* out);
/// The same for bytes, several times faster than one colour after another. A byte may differ from theirs by 1.
void CMYKToRGB(const uint8_t* in, size_t pixel_count, uint8_t* out);

}  // namespace vnx::PDF::Color
