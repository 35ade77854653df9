#pragma once

#include <cmath>

#include "PDF/Font/Font.h"

namespace vnx::PDF {

/// How far a font reaches above and below the baseline, in thousandths of an em.
/// The initial values are for fonts that don't tell.
struct FontHeight {
    static FontHeight Of(const Font& font) {
        const FontHeight own{font.GetAscent(), font.GetDescent()};
        return std::abs(own.ascent - own.descent) >= 1 ? own : FontHeight();
    }

    double ascent = 950;
    double descent = -350;
};

}  // namespace vnx::PDF
