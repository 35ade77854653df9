#pragma once

#include <optional>

#include "PDF/Shading/ColorFunctions.h"
#include "PDF/Shading/ShadingImpl.h"

namespace vnx::PDF::Shd {

/// What types 4 to 7 have in common. With a /Function, their streams hold its parameter in place of colours.
class MeshShading : public ShadingImpl {
public:
    bool IsParametric() const { return m_functions.has_value(); }
    /// The number in the type's name; a lattice goes by that of free triangles.
    int GetNumberForMessages() const;

    // These throw without a /Function.
    double GetParamStart() const override;
    double GetParamEnd() const override;
    bool IsExtendStart() const override;
    bool IsExtendEnd() const override;
    void GetColor(double t, ColorPt& out_color) const override;
    using ShadingImpl::GetColor;

protected:
    explicit MeshShading(SDF::Obj* shading_stream);

private:
    std::optional<ColorFunctions> m_functions;
    double m_start = 0, m_end = 1;
};

}  // namespace vnx::PDF::Shd
