#include "PDF/Image/Palette.h"

#include <algorithm>
#include <optional>

#include "Common/Numeric.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

struct Interval {
    double first, last;
};

std::optional<Interval> ReadInterval(const SDF::Obj* decode) {
    if (!decode || !decode->IsArray() || decode->Size() < 2 || !decode->GetAt(0)->IsNumber() ||
        !decode->GetAt(1)->IsNumber())
        return std::nullopt;
    return Interval{decode->GetAt(0)->GetNumber(), decode->GetAt(1)->GetNumber()};
}

}  // namespace

Palette MakeIndexedPalette(const ColorSpace& indexed, int bits_per_component, const SDF::Obj* decode) {
    const int last_value = (1 << std::min(bits_per_component, 8)) - 1;
    Interval indices = ReadInterval(decode).value_or(Interval{0, 255});
    VNX_CHECK(std::min(indices.first, indices.last) >= 0 && std::max(indices.first, indices.last) < 256,
              "Invalid image decode array");
    if (indices.first == 0 && indices.last == 255)  // writers put this there whatever the depth
        indices.last = last_value;

    Palette palette;
    for (int value = 0; value <= last_value; ++value) {
        const int index = static_cast<int>(indices.first + value * (indices.last - indices.first) / last_value + 0.5);
        ColorPt color(std::min(index, indexed.GetHighVal()));
        indexed.Convert2RGB(color, color);
        for (int c = 0; c < 3; ++c)
            palette.push_back(Common::SaturateCast<uint8_t>(color.Get(c) * 255));
    }
    return palette;
}

std::vector<uint8_t> MakeGrayLevels(int bits_per_component, const SDF::Obj* decode) {
    const int last_value = (1 << bits_per_component) - 1;
    const Interval gray = ReadInterval(decode).value_or(Interval{0, 1});
    std::vector<uint8_t> levels;
    for (int value = 0; value <= last_value; ++value)  // multiplied first, so that whole levels stay whole
        levels.push_back(
            Common::SaturateCast<uint8_t>(255 * gray.first + 255 * value * (gray.last - gray.first) / last_value));
    return levels;
}

}  // namespace vnx::PDF
