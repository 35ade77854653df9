/*
 * Reads a pattern's dictionary on demand, after its kind has been settled once in the constructor.
 * A shading pattern also gets its Shading there, while the tiling accessors go through
 * GetTilingEntry, which checks the kind before it touches the dictionary.
 */
#include "PDF/Shading/PatternColor.h"

#include <string>

#include "Common/Exception.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

PatternColor::PatternColor(SDF::Obj* pattern, int resource_level)
    : mp_obj(pattern), m_type(GetType(pattern)), m_resource_level(resource_level) {
    // For other kinds m_shading stays an empty handle.
    if (m_type == e_shading)
        m_shading = Shading(pattern->GetValue("Shading"));
}

// Null and unknown pattern types give e_null, and so does a tiling pattern whose paint type is
// neither 1 nor 2.
PatternColor::Type PatternColor::GetType(SDF::Obj* pattern) {
    const int pattern_type = pattern ? pattern->FindInt("PatternType") : 0;
    if (pattern_type != 1)
        return pattern_type == 2 ? e_shading : e_null;
    const int paint_type = pattern->FindInt("PaintType", 1);
    return paint_type == 1 ? e_colored_tiling_pattern : paint_type == 2 ? e_uncolored_tiling_pattern : e_null;
}

Common::Matrix2D PatternColor::GetMatrix() const {
    return MatrixFromArray(mp_obj ? mp_obj->FindArray("Matrix") : nullptr);
}

// The copy carries the colour space that SetShadingColorSpace may have set.
Shading PatternColor::GetShading() const {
    VNX_CHECK(m_type == e_shading, "GetShading() can't be applied to this type of pattern.");
    return m_shading;
}

SDF::Obj* PatternColor::GetTilingEntry(const char* key, const char* operation) const {
    // This also guards mp_obj against null, because a null pattern has the type e_null. Callers
    // pass __func__, so the message names the accessor that was called.
    VNX_CHECK(m_type == e_colored_tiling_pattern || m_type == e_uncolored_tiling_pattern,
              std::string(operation) + "() can't be applied to this type of pattern.");
    return mp_obj->GetValue(key);
}

PatternColor::TilingType PatternColor::GetTilingType() const {
    const int tiling_type = GetTilingEntry("TilingType", __func__)->GetInt();
    // Numbers other than 2 and 3 count as constant spacing: 1 does, and so does 7.
    return tiling_type == 2 ? e_no_distortion : tiling_type == 3 ? e_constant_spacing_fast_fill : e_constant_spacing;
}

Rect PatternColor::GetBBox() const { return Rect(GetTilingEntry("BBox", __func__)); }

double PatternColor::GetXStep() const { return GetTilingEntry("XStep", __func__)->GetNumber(); }

double PatternColor::GetYStep() const { return GetTilingEntry("YStep", __func__)->GetNumber(); }

}  // namespace vnx::PDF
