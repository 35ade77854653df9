#pragma once

#include <memory>
#include <vector>

#include "PDF/Render/PDFAGG/Surface.h"

namespace vnx::PDF {

/// Collects the triangles of a shading, so that they reach the surface as one object. Their edges overlap; painted one
/// by one, they would show as a net wherever the paint is translucent or has a blend mode.
class MeshLayer {
public:
    MeshLayer(const PixelBox& box, size_t pixel_size);

    const PixelBox& GetBox() const { return m_box; }

    void Fill(const SpanColor& color);
    /// Paints a run over what is there, as far as it lies in the box.
    void Paint(int y, CoverSpan span, SpanGenerator& generator);

    void PaintOnto(Surface& surface) const;

private:
    void PaintEdge(size_t index, const uint8_t* color, int cover);

    PixelBox m_box;
    size_t m_pixel_size;
    std::vector<uint8_t> m_covers;
    std::unique_ptr<uint8_t[]> m_colors;  // set only where there is coverage
    std::vector<uint8_t> m_scratch;
};

}  // namespace vnx::PDF
