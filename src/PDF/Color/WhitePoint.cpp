#include "PDF/Color/WhitePoint.h"

#include <algorithm>
#include <cmath>

#include "Common/Fractions.h"
#include "PDF/Color/DeviceModel.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF::Color {

namespace {

std::array<double, 3> ToLinearRGB(const WhitePoint::XYZ& color) {
    const auto [x, y, z] = color;
    return {3.240449 * x - 1.537136 * y - 0.498531 * z, -0.969265 * x + 1.876011 * y + 0.041556 * z,
            0.055643 * x - 0.204026 * y + 1.057229 * z};
}

WhitePoint::XYZ ReadWhite(const SDF::Obj& dict) {
    constexpr WhitePoint::XYZ e_d65 = {0.9505, 1, 1.089};
    const WhitePoint::XYZ white = ReadNumbers<3>(dict, "WhitePoint", e_d65);
    return std::ranges::min(white) > 0 ? white : e_d65;
}

}  // namespace

WhitePoint::WhitePoint(const SDF::Obj& dict) : m_white(ReadWhite(dict)), m_linear_white(ToLinearRGB(m_white)) {}

void WhitePoint::ToRGB(const XYZ& color, double* rgb) const {
    const auto linear = ToLinearRGB(color);
    // A file's matrix meets its white point only to a few digits, and bytes are cut off, not rounded: white would be
    // 254.
    constexpr double e_nearly_full = 0.999;
    for (int i = 0; i < 3; ++i) {
        const double share = linear[i] / m_linear_white[i];
        rgb[i] = share > e_nearly_full ? 1 : std::sqrt(ClampUnit(share));
    }
}

}  // namespace vnx::PDF::Color
