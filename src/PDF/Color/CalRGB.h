#pragma once

#include "PDF/Color/ColorSpaceImpl.h"
#include "PDF/Color/WhitePoint.h"

namespace vnx::PDF::Color {

/// Only single colours are calibrated: the samples of an image pass as DeviceRGB.
class CalRGB final : public ColorSpaceImpl {
public:
    explicit CalRGB(SDF::Obj* cs_obj);

    void Convert(DeviceModel target, const double* in, double* out) const override;
    void ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const override;

private:
    WhitePoint m_white;
    std::array<double, 3> m_gammas;
    std::array<double, 9> m_matrix;
};

}  // namespace vnx::PDF::Color
