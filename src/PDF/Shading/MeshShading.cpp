/*
 * Chooses where the colours of a mesh come from: the stream itself, or a parameter that functions
 * turn into colours. The constructor settles this by filling m_functions or returning early, and
 * the parameter queries and GetColor look at that optional on each call. Without functions they
 * hand over to ShadingImpl.
 */
#include "PDF/Shading/MeshShading.h"

#include "Common/Exception.h"
#include "PDF/Utility/ObjReading.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Shd {

MeshShading::MeshShading(SDF::Obj* shading_stream) : ShadingImpl(shading_stream) {
    SDF::Obj* entry = shading_stream->FindObj("Function");
    if (!entry)
        return;
    VNX_CHECK(GetBaseColorSpace().GetType() != ColorSpace::e_indexed,
              "Indexed color space is not allowed if evaluation function is present");
    const int component_num = GetBaseColorSpace().GetComponentNum(), number = GetNumberForMessages();
    m_functions.emplace(*entry, 1, component_num, number);
    VNX_CHECK(m_functions->GetOutputCount() == component_num,
              "Bad Function entry in Type " + std::to_string(number) + " shading");
    // In Decode the ranges of x and y take the first four numbers, so that of the parameter is at
    // 4 and 5.
    const SDF::Obj* decode = shading_stream->FindArray("Decode");
    m_start = NumberAt(decode, 4, 0);
    m_end = NumberAt(decode, 5, 1);
}

int MeshShading::GetNumberForMessages() const {
    return GetType() == Shading::e_lattice_gouraud_shading ? 4 : GetType() + 1;
}

double MeshShading::GetParamStart() const { return m_functions ? m_start : ShadingImpl::GetParamStart(); }
double MeshShading::GetParamEnd() const { return m_functions ? m_end : ShadingImpl::GetParamEnd(); }
bool MeshShading::IsExtendStart() const { return m_functions || ShadingImpl::IsExtendStart(); }
bool MeshShading::IsExtendEnd() const { return m_functions || ShadingImpl::IsExtendEnd(); }

void MeshShading::GetColor(double t, ColorPt& out_color) const {
    if (m_functions)
        m_functions->Eval(&t, out_color);
    else
        ShadingImpl::GetColor(t, out_color);
}

}  // namespace vnx::PDF::Shd
