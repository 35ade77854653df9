#pragma once

#include <algorithm>
#include <cstdint>

namespace vnx::PDF {

/// How a picture lies in a rectangle, from whose corner the offsets lead to the picture's.
struct PicturePlacement {
    double scale_x, scale_y;
    double offset_x, offset_y;
};

/// Centres a picture of so many pixels, each `pixel_ratio` times as wide as it is high. It fills the rectangle, or has
/// `dpi` pixels to an inch where that isn't 0. Without `keep_aspect` it is stretched to the rectangle.
inline PicturePlacement PlacePicture(double pixels_across, double pixels_down, double pixel_ratio, double width,
                                     double height, uint32_t dpi, bool keep_aspect) {
    double scale_x = width / pixels_across, scale_y = height / pixels_down;
    if (keep_aspect) {
        scale_x = dpi > 0 ? 72.0 / dpi : std::min(scale_x, scale_y * pixel_ratio);
        scale_y = scale_x / pixel_ratio;
    }
    return {scale_x, scale_y, (width - pixels_across * scale_x) / 2, (height - pixels_down * scale_y) / 2};
}

}  // namespace vnx::PDF
