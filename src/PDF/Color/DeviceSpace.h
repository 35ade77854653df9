#pragma once

#include "PDF/Color/ColorSpaceImpl.h"

namespace vnx::PDF::Color {

/// One colour from one device model to another: by colour management while that is on, else by the formulas.
void ConvertDeviceColor(DeviceModel source, DeviceModel target, const double* in, double* out);

/// DeviceGray, DeviceRGB and DeviceCMYK.
class DeviceSpace final : public ColorSpaceImpl {
public:
    DeviceSpace(SDF::Obj* cs_obj, DeviceModel model)
        : ColorSpaceImpl(cs_obj, static_cast<ColorSpace::Type>(model), Channels(model)), m_model(model) {}

    void InitColor(double* out_colorants) const override;
    void Convert(DeviceModel target, const double* in, double* out) const override;
    void ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const override;

private:
    DeviceModel m_model;
};

/// Converts a row by colour management. False if that is off or has no transform between the two.
bool ConvertManagedRow(DeviceModel source, DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out);

}  // namespace vnx::PDF::Color
