#pragma once

#include "PDF/Color/ColorSpaceImpl.h"

namespace vnx::PDF::Color {

/// The space whose colours are patterns. It has no components, and its conversions leave the output as it is.
class Pattern final : public ColorSpaceImpl {
public:
    /// `base`: the space in which uncoloured tiles are painted; may be empty.
    Pattern(SDF::Obj* cs_obj, ColorSpace base)
        : ColorSpaceImpl(cs_obj, ColorSpace::e_pattern, 0), m_base(std::move(base)) {}

    void Convert(DeviceModel, const double*, double*) const override {}
    ColorSpace GetBaseColorSpace() const override { return m_base; }
    std::unique_ptr<ColorSpaceImpl> CopyOver(const ColorSpace& base) const override {
        return std::make_unique<Pattern>(GetSDFObj(), base);
    }

private:
    ColorSpace m_base;
};

}  // namespace vnx::PDF::Color
