#include "PDF/Image/Palette.h"

#include <algorithm>

#include "Common/Numeric.h"
#include "Common/PackedSamples.h"
#include "Filters/MemoryFilter.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF {

std::vector<uint8_t> ConvertEverySample(PixelLayout layout, const ColorSpace& space, int bits_per_component,
                                        const SDF::Obj* decode, const SDF::Obj* color_key) {
    const int count = 1 << bits_per_component;
    uint8_t samples[256] = {};
    for (int value = 0; value < count; ++value)
        Common::WriteSampleBits(samples, value * bits_per_component, bits_per_component, value);

    SampleConverter converter(layout, {.width = count,
                                       .height = 1,
                                       .bits_per_component = bits_per_component,
                                       .components = 1,
                                       .color_space = space,
                                       .decode = decode,
                                       .data = std::make_unique<Filters::ExtBufInputFilter>(samples, sizeof samples),
                                       .color_key = color_key});
    std::vector<uint8_t> pixels(count * converter.GetPixelBytes());
    converter.ReadRow(pixels.data());
    return pixels;
}

Palette MakeIndexedPalette(const ColorSpace& indexed, int bits_per_component, const SDF::Obj* decode) {
    return ConvertEverySample(PixelLayout::e_rgb, indexed, std::min(bits_per_component, 8), decode);
}

std::vector<uint8_t> MakeGrayLevels(int bits_per_component, const SDF::Obj* decode) {
    const int last_value = (1 << bits_per_component) - 1;
    const double first = NumberAt(decode, 0, 0), last = NumberAt(decode, 1, 1);
    std::vector<uint8_t> levels;
    for (int value = 0; value <= last_value; ++value)  // multiplied first, so that whole levels stay whole
        levels.push_back(Common::SaturateCast<uint8_t>(255 * first + 255 * value * (last - first) / last_value));
    return levels;
}

}  // namespace vnx::PDF
