#pragma once

#include <atomic>

#include "Common/CancelFlag.h"
#include "PDF/Render/PDFAGG/Compositor/PixelBuffer.h"
#include "PDF/Render/PDFAGG/RenderOptions.h"

namespace vnx::PDF {

class SpotPlateSet;

/// How rendered pixels reach an output buffer.
struct Composition {
    /// Where the output is not transparent, lay the render over `background`; otherwise only convert it.
    bool blend = true;
    bool straight_alpha = false;
    /// A CMYK output receives 255 minus the ink, premultiplied, as the compositor stores it.
    bool keep_inverted = false;
    Background background;
    SpotPlateSet* plates = nullptr;
    /// The alpha that the output had before an earlier composition wrote to it, one byte for each pixel.
    const uint8_t* output_alpha = nullptr;

    /// Looked at before each row: the work ends early on a cancel, or when someone waits for the output.
    const Common::CancelFlag* cancel = nullptr;
    const std::atomic<int>* lock_requests = nullptr;
};

/// The gray of the transparency checkerboard, whose cells are 7 pixels wide.
uint8_t CheckerboardValue(int x, int y);

/// Composes the rows from `first_row` on of a premultiplied BGRA or CMYK-plus-alpha render into a BGRA,
/// CMYK-plus-alpha or gray-plus-alpha output over the same box. Returns the first row that it left out.
int ComposeRows(const PixelBuffer& output, const PixelBuffer& render, const Composition& how, int first_row);

/// All rows. False, with nothing written, when a buffer is missing, the two are one, or their boxes differ.
bool ComposeBuffers(const PixelBuffer& output, const PixelBuffer& render, const Composition& how);

}  // namespace vnx::PDF
