#pragma once

#include <cstdint>

namespace vnx::PDF {

/// How a source pixel is combined with the one below it: the blend modes of the imaging model.
enum class CompOp : uint8_t {
    e_src_over = 3,
    e_multiply = 14,
    e_screen,
    e_overlay,
    e_darken,
    e_lighten,
    e_color_dodge,
    e_color_burn,
    e_hard_light,
    e_soft_light,
    e_difference,
    e_exclusion,
    e_luminosity = 28,
    e_hue,
    e_saturation,
    e_color,
};

/// Blends two premultiplied pixels of `channels` colour bytes and an alpha, neither of which is transparent.
/// Writes the colour bytes of `destination` and leaves its alpha to the caller.
using BlendFunction = void (*)(uint8_t* destination, const uint8_t* source, int channels);

/// Null where there is none: the non-separable modes need three or four channels.
BlendFunction FindBlendFunction(CompOp op, int channels);

}  // namespace vnx::PDF
