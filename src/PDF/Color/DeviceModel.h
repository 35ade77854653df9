#pragma once

namespace vnx::PDF::Color {

/// What colours are converted to. The values are those of the device spaces in ColorSpace::Type.
enum class DeviceModel { e_gray, e_rgb, e_cmyk };

constexpr int Channels(DeviceModel model) {
    return model == DeviceModel::e_gray ? 1 : model == DeviceModel::e_rgb ? 3 : 4;
}

}  // namespace vnx::PDF::Color
