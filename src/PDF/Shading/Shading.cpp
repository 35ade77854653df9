/*
 * Gives out a shared, immutable ShadingImpl through a light handle. The constructor finds or
 * builds the implementation for a dictionary, and nearly all the accessors reach it through
 * Impl(), which throws for an empty handle. The colour space is the one thing kept in the handle
 * itself, so replacing it leaves other handles to the same shading alone.
 */
#include "PDF/Shading/Shading.h"

#include <algorithm>

#include "Common/Exception.h"
#include "PDF/Shading/ShadingImpl.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF {

using Shd::ShadingImpl;

Shading::Shading(SDF::Obj* shading_dict) {
    if (!shading_dict)
        return;
    m_handle =
        SDF::ResourceHandle::FindOrBuild<ShadingImpl>(*shading_dict, [=] { return ShadingImpl::Create(shading_dict); });
    // Must follow the assignment of m_handle, since Impl() throws while the handle is empty.
    m_color_space = Impl().GetBaseColorSpace();
}

Shading::Type Shading::GetType(SDF::Obj* shading_dict) {
    const int number = shading_dict ? shading_dict->GetValue("ShadingType")->GetInt() : 0;
    // Type 6 becomes 5, which is e_coons_shading. e_null is 7, so 7 is the last number accepted
    // and becomes e_tensor_shading, while 0 and 8 give e_null.
    return number >= 1 && number <= e_null ? static_cast<Type>(number - 1) : e_null;
}

const ShadingImpl& Shading::Impl() const {
    VNX_CHECK(!IsNull(), "Operation on invalid object");
    return *m_handle.Get<ShadingImpl>();
}

bool Shading::IsNull() const { return !m_handle; }

Shading::Type Shading::GetType() const { return IsNull() ? e_null : Impl().GetType(); }

SDF::Obj* Shading::GetSDFObj() const { return IsNull() ? nullptr : Impl().GetSDFObj(); }

ColorSpace Shading::GetBaseColorSpace() const { return m_color_space; }

void Shading::SetBaseColorSpace(const ColorSpace& space) {
    // The background and the colours of the implementation keep their number of components, so a
    // space with another count could not interpret them.
    VNX_CHECK(space.GetComponentNum() == m_color_space.GetComponentNum(), "Bad cs");
    m_color_space = space;
}

bool Shading::HasBBox() const {
    const SDF::Obj* box = Impl().GetSDFObj()->FindArray("BBox");
    return box && box->Size() >= 4;
}

// An array that is missing or has fewer than four entries gives a default Rect. An empty handle
// throws in HasBBox().
Rect Shading::GetBBox() const { return HasBBox() ? Rect(GetSDFObj()->FindObj("BBox")) : Rect(); }

bool Shading::HasBackground() const { return Impl().GetSDFObj()->FindObj("Background") != nullptr; }

ColorPt Shading::GetBackground() const {
    ColorPt color;
    if (const SDF::Obj* background = Impl().GetSDFObj()->FindObj("Background")) {
        const int count = m_color_space.GetComponentNum();
        // The count comes from this handle's space, which SetBaseColorSpace can't change in
        // number. Without a background the colour is returned as constructed.
        VNX_CHECK(background->Size() == size_t(count), "Invalid background color in shading dictionary");
        // Sets the size before the values are copied into Data().
        color.SetColorantNum(count);
        std::ranges::copy(ReadNumbers(*background), color.Data());
    }
    return color;
}

bool Shading::GetAntialias() const { return Impl().GetSDFObj()->FindBool("AntiAlias"); }

double Shading::GetParamStart() const { return Impl().GetParamStart(); }
double Shading::GetParamEnd() const { return Impl().GetParamEnd(); }
bool Shading::IsExtendStart() const { return Impl().IsExtendStart(); }
bool Shading::IsExtendEnd() const { return Impl().IsExtendEnd(); }
// The colour comes from the shared implementation, so a space set on this handle doesn't change
// its values.
void Shading::GetColor(double t, ColorPt& out_color) const { Impl().GetColor(t, out_color); }
void Shading::GetColor(double x, double y, ColorPt& out_color) const { Impl().GetColor(x, y, out_color); }
Common::Matrix2D Shading::GetMatrix() const { return Impl().GetMatrix(); }

void Shading::GetCoords(double& x0, double& y0, double& x1, double& y1) const {
    // The array's order decides which output gets which number. std::tuple_cat turns it into a
    // tuple that std::tie can take apart.
    std::tie(x0, y0, x1, y1) = std::tuple_cat(Impl().GetAxis());
}

// This overload asks for circles and the one with four outputs for an axis, so the number of
// arguments must suit the type of shading.
void Shading::GetCoords(double& x0, double& y0, double& r0, double& x1, double& y1, double& r1) const {
    std::tie(x0, y0, r0, x1, y1, r1) = std::tuple_cat(Impl().GetCircles());
}

void Shading::GetDomain(double& xmin, double& xmax, double& ymin, double& ymax) const {
    std::tie(xmin, xmax, ymin, ymax) = std::tuple_cat(Impl().GetDomain());
}

std::shared_ptr<const Shd::GouraudMesh> Shading::GetGouraudMesh() const { return Impl().GetGouraudMesh(); }

Shd::GouraudMeshes Shading::GetGouraudMeshes(const Common::Matrix2D& device_matrix, const Rect& device_clip,
                                             double tolerance, bool resolve_folds) const {
    // The clip may come with its corners in any order, so it is normalised before it goes into the
    // request.
    return Impl().GetGouraudMeshes({device_matrix, device_clip.Normalized(), tolerance, resolve_folds});
}

}  // namespace vnx::PDF
