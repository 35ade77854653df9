#pragma once

#include <cstdint>
#include <vector>

#include "PDF/Image/SampleConverters.h"

namespace vnx::PDF {

/// R, G and B of each entry.
using Palette = std::vector<uint8_t>;

/// The pixel of each sample value of an image with one component of up to 8 bits. `decode` and `color_key` may be null.
std::vector<uint8_t> ConvertEverySample(PixelLayout layout, const ColorSpace& space, int bits_per_component,
                                        const SDF::Obj* decode, const SDF::Obj* color_key = nullptr);

/// The colour of each sample value of an Indexed image, with its Decode array (or null) folded in.
/// Of samples with 16 bits, the high byte is the index into the result.
Palette MakeIndexedPalette(const ColorSpace& indexed, int bits_per_component, const SDF::Obj* decode);

/// The level of each sample value of a gray image with up to 8 bits, after its Decode array (or null).
std::vector<uint8_t> MakeGrayLevels(int bits_per_component, const SDF::Obj* decode);

}  // namespace vnx::PDF
