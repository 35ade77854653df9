#pragma once

#include "PDF/Color/CMS/LazyTransforms.h"
#include "PDF/Color/ColorSpaceImpl.h"
#include "PDF/Color/WhitePoint.h"

namespace vnx::PDF::Color {

/// L*, a* and b* in [0, 1], as a transform from a Lab profile takes them.
std::array<double, 3> NormalizeLab(const double* lab);

class Lab final : public ColorSpaceImpl {
public:
    explicit Lab(SDF::Obj* cs_obj);

    void InitComponentRanges(std::vector<double>& out_decode_low, std::vector<double>& out_decode_range) const override;
    void Convert(DeviceModel target, const double* in, double* out) const override;

private:
    double DecodeSample(int component, uint8_t sample) const override;

    WhitePoint m_white;
    std::array<double, 4> m_range;  // of a*, then of b*
    CMS::LazyTransforms m_transforms;
};

}  // namespace vnx::PDF::Color
