#pragma once

#include "PDF/Shading/ColorFunctions.h"
#include "PDF/Shading/ShadingImpl.h"

namespace vnx::PDF::Shd {

/// The colour is a function of one parameter. Which parameter a point has is worked out by whoever paints.
class GradientShading : public ShadingImpl {
public:
    explicit GradientShading(SDF::Obj* shading_dict);

    double GetParamStart() const override;
    double GetParamEnd() const override;
    bool IsExtendStart() const override { return IsExtended(0); }
    bool IsExtendEnd() const override { return IsExtended(1); }
    using ShadingImpl::GetColor;
    void GetColor(double t, ColorPt& out_color) const override { m_functions.Eval(&t, out_color); }

private:
    bool IsExtended(size_t end) const;

    ColorFunctions m_functions;
};

}  // namespace vnx::PDF::Shd
