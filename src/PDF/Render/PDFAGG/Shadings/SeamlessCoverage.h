#pragma once

#include "PDF/Render/PDFAGG/Surface.h"

namespace vnx::PDF {

/// A pixel that is covered to 35 % is painted in full, so that no background shows between neighbouring pieces.
inline constexpr CoverageTable e_seamless_coverage = [] {
    CoverageTable table{};
    for (int i = 0; i < 256; ++i)
        table[i] = ToByte(i / 255.0 / 0.35);
    return table;
}();

}  // namespace vnx::PDF
