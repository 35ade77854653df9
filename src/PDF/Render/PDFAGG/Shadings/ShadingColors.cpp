/*
 * Turns the colours of a shading into source pixels for the compositor. A colour is found by
 * parameter or by point, or given as the components of a mesh vertex. It then passes through the
 * one m_color to the PixFmt, so calls on one object must not overlap.
 */
#include "PDF/Render/PDFAGG/Shadings/ShadingColors.h"

#include <algorithm>

#include "PDF/Color/SpaceQueries.h"
#include "SDF/Damage.h"

namespace vnx::PDF {

ShadingColors::ShadingColors(const PixFmt& pixels, const Shading& shading, bool paint_background)
    : m_pixels(pixels),
      m_shading(shading),
      m_space(shading.GetBaseColorSpace()),
      m_vertex_space(GetVertexSpace(shading)),
      m_pixel_size(pixels.GetSourceAlphaIndex() + 1) {
    // Otherwise m_outside keeps its zeros.
    if (paint_background && shading.HasBackground())
        SDF::SurviveDamage(*shading.GetSDFObj(),
                           [&] { m_outside = pixels.PrepareSourceColorSpace(m_space, shading.GetBackground()); });
}

ColorSpace ShadingColors::GetVertexSpace(const Shading& shading) { return ResolveIndexed(shading.GetBaseColorSpace()); }

SpanColor ShadingColors::AtParameter(double t) {
    m_shading.GetColor(t, m_color);
    return m_pixels.PrepareSourceColorSpace(m_space, m_color);
}

SpanColor ShadingColors::AtPoint(double x, double y) {
    m_shading.GetColor(x, y, m_color);
    return m_pixels.PrepareSourceColorSpace(m_space, m_color);
}

SpanColor ShadingColors::OfVertex(std::span<const float> components) {
    // m_color may still have the colorant count of an earlier call, so each vertex sets its own.
    m_color.SetColorantNum(static_cast<int>(components.size()));
    std::ranges::copy(components, m_color.Data());
    return m_pixels.PrepareSourceColorSpace(m_vertex_space, m_color);
}

}  // namespace vnx::PDF
