/*
 * Picks the implementation class for a shading dictionary and supplies the refusals for operations
 * that a type doesn't have. Create decides by Shading::GetType, and the chosen class then reads
 * the common entries through the ShadingImpl constructor. An operation that the class doesn't
 * override ends in Refuse, which throws with the operation's name.
 */
#include "PDF/Shading/ShadingImpl.h"

#include <string>

#include "Common/Exception.h"
#include "PDF/Shading/AxialShading.h"
#include "PDF/Shading/FunctionShading.h"
#include "PDF/Shading/GouraudShading.h"
#include "PDF/Shading/Patches/PatchShading.h"
#include "PDF/Shading/RadialShading.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Shd {

namespace {

// Being noreturn, it lets the functions below do without a return value. It must therefore throw
// on every path.
[[noreturn]] void Refuse(const char* operation) {
    VNX_THROW(std::string(operation) + "() can't be applied to this shading type");
}

}  // namespace

std::unique_ptr<ShadingImpl> ShadingImpl::Create(SDF::Obj* shading_dict) {
    switch (Shading::GetType(shading_dict)) {
        case Shading::e_function_shading:
            return std::make_unique<FunctionShading>(shading_dict);
        case Shading::e_axial_shading:
            return std::make_unique<AxialShading>(shading_dict);
        case Shading::e_radial_shading:
            return std::make_unique<RadialShading>(shading_dict);
        // Both mesh forms share a class, as do both patch forms below, so such a class must ask
        // GetType() where the two differ.
        case Shading::e_free_gouraud_shading:
        case Shading::e_lattice_gouraud_shading:
            return std::make_unique<GouraudShading>(shading_dict);
        case Shading::e_coons_shading:
        case Shading::e_tensor_shading:
            return std::make_unique<PatchShading>(shading_dict);
        // Null ends here as well, since its type is e_null. So no constructor is reached with a
        // null dictionary from here.
        default:
            VNX_THROW("Unknown shading type.");
    }
}

ShadingImpl::ShadingImpl(SDF::Obj* shading_dict)
    : mp_obj(shading_dict),
      m_type(Shading::GetType(shading_dict)),
      m_color_space(shading_dict->GetValue("ColorSpace")) {
    // Later code sizes colours by this count, so a space without components is refused before the
    // object can be used.
    VNX_CHECK(m_color_space.GetComponentNum() > 0, "Bad cs");
}

// In each of these __func__ is the function's own name, so the message reads, for example,
// "GetParamStart() can't be applied to this shading type".
double ShadingImpl::GetParamStart() const { Refuse(__func__); }
double ShadingImpl::GetParamEnd() const { Refuse(__func__); }
bool ShadingImpl::IsExtendStart() const { Refuse(__func__); }
bool ShadingImpl::IsExtendEnd() const { Refuse(__func__); }
void ShadingImpl::GetColor(double, ColorPt&) const { Refuse(__func__); }
// The axis and the circles are asked for through Shading::GetCoords, so the message uses the name
// that the caller knows.
std::array<double, 4> ShadingImpl::GetAxis() const { Refuse("GetCoords"); }
std::array<double, 6> ShadingImpl::GetCircles() const { Refuse("GetCoords"); }
void ShadingImpl::GetColor(double, double, ColorPt&) const { Refuse(__func__); }
std::array<double, 4> ShadingImpl::GetDomain() const { Refuse(__func__); }
Common::Matrix2D ShadingImpl::GetMatrix() const { Refuse(__func__); }
std::shared_ptr<const GouraudMesh> ShadingImpl::GetGouraudMesh() const { Refuse(__func__); }
GouraudMeshes ShadingImpl::GetGouraudMeshes(const MeshRequest&) const { Refuse(__func__); }

}  // namespace vnx::PDF::Shd
