#pragma once

#include "PDF/Color/SampleTables.h"
#include "PDF/Color/TintSpace.h"

namespace vnx::PDF::Color {

/// [/Separation name alternate tintTransform]. The colourant None converts like any other: not to paint it is up to
/// whoever paints.
class Separation final : public TintSpace {
public:
    explicit Separation(SDF::Obj* cs_obj);
    Separation(const Separation& other, const ColorSpace& alternate) : TintSpace(other, alternate) {}

    void Convert(DeviceModel target, const double* in, double* out) const override;
    void ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const override;
    std::unique_ptr<ColorSpaceImpl> CopyOver(const ColorSpace& alternate) const override;

    Function GetTintFunction() const override { return m_tint_transform; }
    bool IsAll() const override { return GetColorantNames()[0] == "All"; }

private:
    SampleTables m_tables;
};

}  // namespace vnx::PDF::Color
