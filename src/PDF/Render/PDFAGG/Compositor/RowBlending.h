#pragma once

#include <cstdint>

#include "PDF/Render/PDFAGG/Compositor/BlendFunctions.h"

namespace vnx::PDF {

/// The source of a run of pixels.
struct RowSource {
    const uint8_t* colors;
    int step;               ///< from one colour to the next; 0 for one colour throughout
    const uint8_t* covers;  ///< null: all `cover`
    uint8_t cover;

    uint8_t CoverAt(int i) const { return covers ? covers[i] : cover; }
    RowSource From(int i) const { return {colors + i * step, step, covers ? covers + i : nullptr, cover}; }
};

/// Source over destination, for pixels of `components` bytes. This is where most of a page's pixels pass.
void SourceOverRow(uint8_t* pixels, int components, int length, const RowSource& source);

/// The same for any mode that has a blend function for such pixels.
void BlendModeRow(uint8_t* pixels, int components, int length, const RowSource& source, CompOp op);

/// Adds the alpha that the source paints to a row of alphas.
void AccumulateAlphaRow(uint8_t* alphas, int components, int length, const RowSource& source);

}  // namespace vnx::PDF
