#pragma once

#include <memory>
#include <vector>

#include "Common/Export.h"
#include "Common/Matrix2D.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/Rect.h"
#include "SDF/ResourceHandle.h"

namespace vnx::PDF {

namespace Shd {
class ShadingImpl;
struct GouraudMesh;
}  // namespace Shd

/// A smooth transition of colours. A handle, cheap to copy: each shading object of a document is read once, and any
/// number of threads may use it. Accessors of another type of shading throw, and so do those of an empty handle.
class VNX_API Shading {
public:
    /// /ShadingType minus one. Callers store these values: never renumber them.
    enum Type {
        e_function_shading,
        e_axial_shading,
        e_radial_shading,
        e_free_gouraud_shading,
        e_lattice_gouraud_shading,
        e_coons_shading,
        e_tensor_shading,
        e_null
    };

    Shading() = default;
    /// Null gives an empty handle.
    explicit Shading(SDF::Obj* shading_dict);

    /// Looks at the object and builds nothing.
    static Type GetType(SDF::Obj* shading_dict);

    /// These three and GetBaseColorSpace also answer for an empty handle.
    bool IsNull() const;
    Type GetType() const;
    SDF::Obj* GetSDFObj() const;

    ColorSpace GetBaseColorSpace() const;
    /// Puts a page's default space in the place of the shading's own, for this handle and its copies only.
    /// It must have as many components.
    void SetBaseColorSpace(const ColorSpace& space);

    bool HasBBox() const;
    /// As written: not normalised.
    Rect GetBBox() const;
    bool HasBackground() const;
    ColorPt GetBackground() const;
    bool GetAntialias() const;

    /// Axial and radial shadings.
    double GetParamStart() const;
    double GetParamEnd() const;
    bool IsExtendStart() const;
    bool IsExtendEnd() const;
    void GetColor(double t, ColorPt& out_color) const;
    void GetCoords(double& x0, double& y0, double& x1, double& y1) const;
    void GetCoords(double& x0, double& y0, double& r0, double& x1, double& y1, double& r1) const;

    /// Function-based shadings.
    void GetColor(double x, double y, ColorPt& out_color) const;
    void GetDomain(double& xmin, double& xmax, double& ymin, double& ymax) const;
    Common::Matrix2D GetMatrix() const;

    /// Free-form and lattice-form meshes.
    std::shared_ptr<const Shd::GouraudMesh> GetGouraudMesh() const;

    /// Coons and tensor-product patches: one mesh for each patch that shows in `device_clip`, fine enough to stray less
    /// than `tolerance` pixels. With `resolve_folds`, what lies on top in a folded patch comes last in its mesh.
    std::vector<std::shared_ptr<const Shd::GouraudMesh>> GetGouraudMeshes(const Common::Matrix2D& device_matrix,
                                                                          const Rect& device_clip, double tolerance,
                                                                          bool resolve_folds) const;

private:
    const Shd::ShadingImpl& Impl() const;

    SDF::ResourceHandle m_handle;
    ColorSpace m_color_space;
};

}  // namespace vnx::PDF
