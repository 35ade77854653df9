/*
 * Colours a run of pixels by taking each one back to the shading's space, asking the gradient for
 * its parameter and looking that up in a table built beforehand.
 */
#include "PDF/Render/PDFAGG/Shadings/RadialSpanGenerator.h"

namespace vnx::PDF {

// The table gets about one entry per pixel of the gradient: centres 30.2 pixels apart and radii
// that differ by 20 pixels give 31 + 20 = 51.
RadialSpanGenerator::RadialSpanGenerator(ShadingColors& colors, Circle start, Circle end,
                                         const Common::Matrix2D& matrix)
    : m_colors(colors),
      m_table(colors, std::ceil(Length(matrix.Mult(end.center) - matrix.Mult(start.center))) +
                          std::abs(end.radius - start.radius) * GetTransformScale(matrix)),
      m_gradient(start.radius, end.center - start.center, end.radius, colors.GetShading().IsExtendStart(),
                 colors.GetShading().IsExtendEnd()),
      m_inverse(matrix.Inverse()) {
    m_inverse.Translate(-start.center.x, -start.center.y);
}

const uint8_t* RadialSpanGenerator::Generate(uint8_t* scratch, int x, int y, int length) {
    // Copies that the bytes written below can't be taken to change.
    const TwoCircleGradient gradient = m_gradient;
    const Point at_column_0 = m_inverse.Mult(Point{0, double(y)}), per_column = {m_inverse.m_a, m_inverse.m_b};
    const size_t pixel_size = m_colors.GetPixelSize();
    const double last_entry = m_table.GetLast();

    uint8_t* out = scratch;
    for (int column = x; column < x + length; ++column) {
        const double t = gradient.Evaluate(at_column_0 + column * per_column);
        // Rounds to the nearest entry: with 100 as the last, 0.256 gives 26. A NaN fails all three
        // comparisons and takes the outside colour.
        const uint8_t* color = t >= 0 && t <= 1 ? m_table.Lookup(static_cast<int>(t * last_entry + 0.5))
                               : t > 1          ? m_table.GetAfter()
                               : t < 0          ? m_table.GetBefore()
                                                : m_colors.GetOutside().data();
        // Written out at once, as the next lookup may replace the slot behind the pointer.
        out = ShadingColors::Put(color, pixel_size, out);
    }
    return scratch;
}

}  // namespace vnx::PDF
