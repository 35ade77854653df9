#pragma once

#include "Common/Export.h"
#include "Common/Matrix2D.h"
#include "PDF/Rect.h"
#include "PDF/Shading/Shading.h"

namespace vnx::PDF {

/// The colour in a Pattern space: a tile that is repeated, or a shading. A small value over the pattern's dictionary.
/// Accessors of the other kind of pattern throw.
class VNX_API PatternColor {
public:
    /// Callers store the values of both enumerations: never renumber them.
    enum Type { e_uncolored_tiling_pattern, e_colored_tiling_pattern, e_shading, e_null };
    enum TilingType { e_constant_spacing, e_no_distortion, e_constant_spacing_fast_fill };

    PatternColor() = default;
    /// `resource_level`: the level of the content reader that chose the pattern. It is only handed back.
    explicit PatternColor(SDF::Obj* pattern, int resource_level = -1);

    /// Looks at the object and builds nothing.
    static Type GetType(SDF::Obj* pattern);

    bool IsValid() const { return mp_obj != nullptr; }
    Type GetType() const { return m_type; }
    SDF::Obj* GetSDFObj() const { return mp_obj; }
    Common::Matrix2D GetMatrix() const;

    int GetResourceLevel() const { return m_resource_level; }
    void SetResourceLevel(int level) { m_resource_level = level; }

    Shading GetShading() const;
    /// Shading::SetBaseColorSpace for this value's shading.
    void SetShadingColorSpace(const ColorSpace& space) { m_shading.SetBaseColorSpace(space); }

    TilingType GetTilingType() const;
    /// As written: not normalised.
    Rect GetBBox() const;
    double GetXStep() const;
    double GetYStep() const;

private:
    SDF::Obj* GetTilingEntry(const char* key, const char* operation) const;

    SDF::Obj* mp_obj = nullptr;
    Type m_type = e_null;
    int m_resource_level = -1;
    Shading m_shading;
};

/// There is one kind of pattern colour, so it is its own interface.
using IPatternColor = PatternColor;

}  // namespace vnx::PDF
