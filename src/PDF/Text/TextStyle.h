#pragma once

#include <array>
#include <cmath>
#include <cstdint>

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

struct TextStyle {
    /// Sizes that differ only by rounding are the same.
    bool IsLike(const TextStyle& other) const {
        return font == other.font && std::abs(size - other.size) <= 0.01 && rgb == other.rgb;
    }

    bool operator==(const TextStyle&) const = default;

    SDF::Obj* font = nullptr;
    double size = 0;  ///< as it appears on the page
    std::array<uint8_t, 3> rgb{};
};

}  // namespace vnx::PDF
