#include "PDF/Color/WhitePoint.h"

#include <cmath>

#include "PDF/Color/DeviceModel.h"
#include "PDF/Function/ObjReading.h"

namespace vnx::PDF::Color {

namespace {

std::array<double, 3> ToLinearRGB(const WhitePoint::XYZ& color) {
    const auto [x, y, z] = color;
    return {3.240449 * x - 1.537136 * y - 0.498531 * z, -0.969265 * x + 1.876011 * y + 0.041556 * z,
            0.055643 * x - 0.204026 * y + 1.057229 * z};
}

}  // namespace

WhitePoint::WhitePoint(const SDF::Obj& dict)
    : m_white(ReadNumbers<3>(*dict.GetValue("WhitePoint"))), m_linear_white(ToLinearRGB(m_white)) {}

void WhitePoint::ToRGB(const XYZ& color, double* rgb) const {
    const auto linear = ToLinearRGB(color);
    for (int i = 0; i < 3; ++i)
        rgb[i] = std::sqrt(ClampUnit(linear[i] / m_linear_white[i]));
}

}  // namespace vnx::PDF::Color
