#pragma once

#include <cstdint>

namespace vnx::PDF {

/// The settings that go unchanged from the caller (`RasterizerOptions`) to whatever paints the pixels.
struct DrawingOptions {
    using ErrorReportProc = void (*)(const char* message, void* data);

    /// Tells the error procedure, when there is one.
    void ReportError(const char* message) const {
        if (error_proc)
            error_proc(message, error_data);
    }

    ErrorReportProc error_proc = nullptr;
    void* error_data = nullptr;

    bool anti_aliasing = true;
    bool pixel_grid_fit = false;  ///< of thin lines
    bool stroke_adjust = true;
    bool path_hinting = true;
    bool image_smoothing = true;
    bool hq_image_resampling = false;  ///< resample when an image is reduced
    bool caching = true;               ///< keep glyphs from one page to the next
    bool blend_modes = true;           ///< off: every mode is Normal, and no group is isolated or knockout
    bool overlap_analysis = false;     ///< find out which element painted each pixel, for the flattener
    bool is_bilevel = false;           ///< pixels will be black or white, so no line may be faint
};

}  // namespace vnx::PDF
