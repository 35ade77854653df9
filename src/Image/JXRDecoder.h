#pragma once

#include <optional>

#include "Image/Samples.h"

namespace vnx::Img {

/// How the library delivers the pixels of a JPEG XR file: red first, numbers with the low byte first.
struct JXRFormat {
    enum Colors { e_gray, e_rgb, e_cmyk, e_n_channels };
    enum Numbers { e_unsigned, e_fixed_point, e_float, e_rgbe, e_packed_555, e_packed_565, e_packed_101010 };

    /// A packed or RGBE pixel counts as one sample. There may be a sample of padding behind the channels.
    SampleLayout layout;
    Colors colors;
    Numbers numbers;
    size_t channels;  ///< with the alpha, which is the last
    bool has_alpha;
    bool is_premultiplied;
    double x_resolution, y_resolution;
};

struct JXRPixels : JXRFormat {
    std::vector<uint8_t> samples;
    std::vector<uint8_t> profile;
};

/// None for a pixel format that is unknown or YUV, for damaged pixels, and in a build without the library.
/// The library crashes on damaged files, so it works in a process of its own.
/// Throws when the header is unreadable.
std::optional<JXRPixels> DecodeJXR(std::span<const uint8_t> file);

}  // namespace vnx::Img
