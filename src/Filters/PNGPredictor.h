#pragma once

#include <cstdint>

namespace vnx::Filters {

/// What a byte is predicted from: the byte that starts each row of PNG data.
enum PNGPredictor : uint8_t { e_png_none, e_png_sub, e_png_up, e_png_average, e_png_paeth };

/// Whichever of the three is nearest to left + above - corner, in a form that compiles without branches.
template <class Number>
constexpr Number Paeth(Number left, Number above, Number corner) {
    const Number threshold = corner * 3 - (left + above);
    const Number low = left < above ? left : above;
    const Number high = left < above ? above : left;
    const Number not_high = high <= threshold ? low : corner;
    return threshold <= low ? high : not_high;
}

}  // namespace vnx::Filters
