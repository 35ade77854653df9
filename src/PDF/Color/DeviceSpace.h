#pragma once

#include "PDF/Color/ColorSpaceImpl.h"

namespace vnx::PDF::Color {

/// DeviceGray for 1 component, DeviceRGB for 3, DeviceCMYK for 4; else an empty handle.
ColorSpace GetDeviceSpace(int component_num);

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
