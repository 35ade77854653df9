#pragma once

#include <cstdint>
#include <functional>

#include "PDF/DrawingOptions.h"

namespace vnx::PDF {

/// What lies behind a page that is published from the engine's own buffer.
struct Background {
    uint8_t red = 255, green = 255, blue = 255, alpha = 255;
    bool is_checkerboard = false;
    int origin_x = 0, origin_y = 0;  ///< of the checkerboard
};

/// When the overlap analysis marks an element for the flattener.
struct AnalysisSettings {
    double clip_ratio_threshold = 0;
    double covered_ratio_threshold = 0;
    double covered_count_threshold = 0;
    bool mark_pattern_text = false;
    bool mark_type3_text = false;
    bool mark_stroked_text = false;
    /// The number of the element that the reader has just given. Without it, they are counted.
    std::function<uint32_t()> get_element_id;
};

/// The switches of the render engine. Change them between rasterizations only.
struct RenderOptions : DrawingOptions {
    bool overprint_simulation = false;
    bool stays_in_rgb = false;  ///< within RGB, no group is composed in inks to show their overprint
    bool annotation_pass = false;

    bool legacy_images = false;
    bool parallel_images = true;
    bool black_images = false;
    int thread_count = 0;

    AnalysisSettings analysis;
    Background background;

    /// How many threads images ask for; below 1 it counts down from the number of cores.
    int GetImageThreadRequest() const {
        if (legacy_images || !parallel_images || overlap_analysis)
            return 1;
        return thread_count == 0 ? 2 : thread_count;
    }
};

}  // namespace vnx::PDF
