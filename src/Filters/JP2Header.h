#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace vnx::Filters {

/// What the header box of a JP2 or JPX file says about its image.
struct JP2Header {
    /// The format's own numbers.
    enum ColorSpace : uint32_t { e_unknown = 0, e_cmyk = 12, e_lab = 14, e_srgb = 16, e_gray = 17, e_sycc = 18 };

    /// None for a bare codestream, and for what is no JPEG 2000 at all.
    static std::optional<JP2Header> Read(std::span<const uint8_t> file);
    static bool HasSignature(std::span<const uint8_t> file);

    uint32_t width = 0;
    uint32_t height = 0;
    int channels = 0;  ///< after the palette, if there is one; alpha included
    int alpha_channels = 0;
    bool has_palette = false;
    int bits_per_component = 0;
    ColorSpace color_space = e_unknown;  ///< for an ICC profile, the space that has its kind of colours
    size_t color_space_offset = 0;       ///< where the file has that number; 0 when it has none
    std::vector<uint8_t> profile;        ///< the ICC profile, if there is one
};

}  // namespace vnx::Filters
