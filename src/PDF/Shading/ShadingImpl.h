/*
 * Declares the interface through which a Shading handle reaches any type of shading. Create picks
 * the class, the base keeps the dictionary, type and colour space, and the virtual operations
 * throw unless overridden.
 */
#pragma once

#include <array>
#include <memory>

#include "PDF/Shading/GouraudMesh.h"
#include "PDF/Shading/MeshRequest.h"
#include "PDF/Shading/Shading.h"
#include "SDF/SharedResource.h"

namespace vnx::PDF::Shd {

/// What all types of shading have in common. Each type overrides its own operations; the others throw.
class ShadingImpl : public SDF::SharedResource {
public:
    // Throws for null or an unknown type, so the result is never null.
    static std::unique_ptr<ShadingImpl> Create(SDF::Obj* shading_dict);

    SDF::Obj* GetSDFObj() const override { return mp_obj; }
    Shading::Type GetType() const { return m_type; }
    const ColorSpace& GetBaseColorSpace() const { return m_color_space; }

    virtual double GetParamStart() const;
    virtual double GetParamEnd() const;
    virtual bool IsExtendStart() const;
    virtual bool IsExtendEnd() const;
    virtual void GetColor(double t, ColorPt& out_color) const;
    // In the order x0, y0, x1, y1.
    virtual std::array<double, 4> GetAxis() const;
    // In the order x0, y0, r0, x1, y1, r1.
    virtual std::array<double, 6> GetCircles() const;

    virtual void GetColor(double x, double y, ColorPt& out_color) const;
    // In the order xmin, xmax, ymin, ymax.
    virtual std::array<double, 4> GetDomain() const;
    virtual Common::Matrix2D GetMatrix() const;

    virtual std::shared_ptr<const GouraudMesh> GetGouraudMesh() const;
    virtual GouraudMeshes GetGouraudMeshes(const MeshRequest& request) const;

protected:
    explicit ShadingImpl(SDF::Obj* shading_dict);

private:
    // Not deleted here, so the dictionary must outlive this object.
    SDF::Obj* mp_obj;
    Shading::Type m_type;
    ColorSpace m_color_space;
};

}  // namespace vnx::PDF::Shd
