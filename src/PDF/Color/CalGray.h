#pragma once

#include "PDF/Color/ColorSpaceImpl.h"
#include "PDF/Color/WhitePoint.h"

namespace vnx::PDF::Color {

class CalGray final : public ColorSpaceImpl {
public:
    explicit CalGray(SDF::Obj* cs_obj);

    void Convert(DeviceModel target, const double* in, double* out) const override;

private:
    WhitePoint m_white;
    double m_gamma;
};

}  // namespace vnx::PDF::Color
