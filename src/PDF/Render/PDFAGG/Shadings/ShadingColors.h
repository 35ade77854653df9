#pragma once

#include <cstring>

#include "PDF/Render/PDFAGG/Compositor/PixFmt.h"
#include "PDF/Shading/Shading.h"

namespace vnx::PDF {

/// Makes source pixels of a shading's colours, for the paint that is open in a `PixFmt`.
class ShadingColors {
public:
    /// Without `paint_background`, and without a sound Background, nothing is painted where the shading has no colour.
    ShadingColors(const PixFmt& pixels, const Shading& shading, bool paint_background);

    const Shading& GetShading() const { return m_shading; }
    size_t GetPixelSize() const { return m_pixel_size; }

    /// The space of the vertices of a mesh: the shading's, or its base if that is Indexed.
    static ColorSpace GetVertexSpace(const Shading& shading);

    SpanColor AtParameter(double t);
    SpanColor AtPoint(double x, double y);
    SpanColor OfVertex(std::span<const float> components);
    const SpanColor& GetOutside() const { return m_outside; }

    /// Returns the place of the next pixel. May write up to 7 bytes more than the pixel has.
    static uint8_t* Put(const uint8_t* color, size_t pixel_size, uint8_t* out) {
        if (pixel_size <= 8) [[likely]]
            std::memcpy(out, color, 8);
        else
            std::memcpy(out, color, pixel_size);
        return out + pixel_size;
    }

private:
    const PixFmt& m_pixels;
    const Shading& m_shading;
    ColorSpace m_space, m_vertex_space;
    size_t m_pixel_size;
    SpanColor m_outside{};
    ColorPt m_color;
};

}  // namespace vnx::PDF
