#pragma once

#include "PDF/Color/TintSpace.h"

namespace vnx::PDF::Color {

/// [/DeviceN names alternate tintTransform attributes].
class DeviceN final : public TintSpace {
public:
    explicit DeviceN(SDF::Obj* cs_obj);
    DeviceN(const DeviceN& other, const ColorSpace& alternate) : TintSpace(other, alternate) {}

    void ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const override;
    std::unique_ptr<ColorSpaceImpl> CopyOver(const ColorSpace& alternate) const override;

    /// The dictionary /Colorants of the attributes, or null.
    SDF::Obj* GetColorants() const;
    /// The dictionary /Process of the attributes if it has /ColorSpace and /Components, or null.
    SDF::Obj* GetProcessDict() const;
    /// One of the four inks of CMYK, or of the /Components of the process.
    bool IsProcessColorant(std::string_view name) const;

private:
    SDF::Obj* FindAttribute(const char* key) const;
};

}  // namespace vnx::PDF::Color
