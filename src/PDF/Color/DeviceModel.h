#pragma once

#include <cstdint>

namespace vnx::PDF::Color {

/// What colours are converted to. The values are those of the device spaces in ColorSpace::Type.
enum class DeviceModel { e_gray, e_rgb, e_cmyk };

constexpr int Channels(DeviceModel model) {
    return model == DeviceModel::e_gray ? 1 : model == DeviceModel::e_rgb ? 3 : 4;
}

/// To [0, 1]; NaN gives 0.
constexpr double ClampUnit(double value) { return value > 0 ? (value < 1 ? value : 1) : 0; }

/// Truncates: 0.5 gives 127. Returns every byte b from b / 255.0, but not from b * (1 / 255.0).
constexpr uint8_t ToByte(double value) { return static_cast<uint8_t>(ClampUnit(value) * 255); }

}  // namespace vnx::PDF::Color
