#include "PDF/Shading/GradientShading.h"

#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF::Shd {

GradientShading::GradientShading(SDF::Obj* shading_dict)
    : ShadingImpl(shading_dict),
      m_functions(*shading_dict->GetValue("Function"), 1, GetBaseColorSpace().GetComponentNum(), GetType() + 1) {}

double GradientShading::GetParamStart() const { return ReadNumbers<2>(*GetSDFObj(), "Domain", {0, 1})[0]; }

double GradientShading::GetParamEnd() const { return ReadNumbers<2>(*GetSDFObj(), "Domain", {0, 1})[1]; }

bool GradientShading::IsExtended(size_t end) const {
    const SDF::Obj* extend = GetSDFObj()->FindArray("Extend");
    return extend && extend->Size() >= 2 && extend->GetAt(end)->IsBool() && extend->GetAt(end)->GetBool();
}

}  // namespace vnx::PDF::Shd
