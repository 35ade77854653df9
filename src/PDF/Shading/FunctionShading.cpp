#include "PDF/Shading/FunctionShading.h"

#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF::Shd {

FunctionShading::FunctionShading(SDF::Obj* shading_dict)
    : ShadingImpl(shading_dict),
      m_functions(*shading_dict->GetValue("Function"), 2, GetBaseColorSpace().GetComponentNum(), GetType() + 1) {}

void FunctionShading::GetColor(double x, double y, ColorPt& out_color) const {
    const double point[] = {x, y};
    m_functions.Eval(point, out_color);
}

std::array<double, 4> FunctionShading::GetDomain() const {
    return ReadNumbers<4>(*GetSDFObj(), "Domain", {0, 1, 0, 1});
}

Common::Matrix2D FunctionShading::GetMatrix() const { return MatrixFromArray(GetSDFObj()->FindArray("Matrix")); }

}  // namespace vnx::PDF::Shd
