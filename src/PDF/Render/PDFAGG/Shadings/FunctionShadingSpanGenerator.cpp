#include "PDF/Render/PDFAGG/Shadings/FunctionShadingSpanGenerator.h"

namespace vnx::PDF {

FunctionShadingSpanGenerator::FunctionShadingSpanGenerator(ShadingColors& colors, const Common::Matrix2D& matrix)
    : m_colors(colors), m_inverse(matrix.Inverse()) {
    colors.GetShading().GetDomain(m_domain.x1, m_domain.x2, m_domain.y1, m_domain.y2);
}

const uint8_t* FunctionShadingSpanGenerator::Generate(uint8_t* scratch, int x, int y, int length) {
    uint8_t* out = scratch;
    for (int column = x; column < x + length; ++column) {
        const Point p = m_inverse.Mult(Point{column + 0.5, y + 0.5});
        const SpanColor color = m_domain.Contains(p.x, p.y) ? m_colors.AtPoint(p.x, p.y) : m_colors.GetOutside();
        out = ShadingColors::Put(color.data(), m_colors.GetPixelSize(), out);
    }
    return scratch;
}

}  // namespace vnx::PDF
