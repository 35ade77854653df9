#pragma once

#include "PDF/Shading/ColorFunctions.h"
#include "PDF/Shading/ShadingImpl.h"

namespace vnx::PDF::Shd {

/// Type 1: the colour is a function of the point.
class FunctionShading final : public ShadingImpl {
public:
    explicit FunctionShading(SDF::Obj* shading_dict);

    using ShadingImpl::GetColor;
    void GetColor(double x, double y, ColorPt& out_color) const override;
    std::array<double, 4> GetDomain() const override;
    Common::Matrix2D GetMatrix() const override;

private:
    ColorFunctions m_functions;
};

}  // namespace vnx::PDF::Shd
