#pragma once

#include <cmath>

#include "Common/Boxes.h"

// Browsers set the vertical text of East Asia letter by letter, each upright below the one before.
namespace vnx::PDF {

/// So many letters below each other are a column of text, and no list of short lines.
inline constexpr size_t e_least_stacked_letters = 4;

/// The room of an upright ideograph: as high as it is wide, whatever of that is ink. `cell` has its place along the
/// line.
inline CommonRect GetLetterSquare(const CommonRect& cell, double baseline, double font_size) {
    constexpr double e_depth = 0.12;  // below the baseline
    const double center = (cell.x1 + cell.x2) / 2, bottom = baseline - e_depth * font_size;
    return {center - font_size / 2, bottom, center + font_size / 2, bottom + font_size};
}

/// Whether an upright text has the room of one letter, as numbers have that stand across a column: "12" in a date.
inline bool FitsLetterSquare(size_t letter_count, const CommonRect& cell, double font_size) {
    return letter_count <= 4 && cell.Width() < 1.1 * font_size;
}

/// Whether a letter stands right below another. Lines are farther apart.
inline bool StandsBelow(const CommonRect& square, const CommonRect& above) {
    const double size = above.Width(), step = (above.y1 - square.y1) / size;
    return std::abs(square.Width() - size) < 0.01 * size && std::abs(square.x1 - above.x1) < 0.2 * size && step > 0.8 &&
           step < 1.2;
}

}  // namespace vnx::PDF
