/*
 * Maps each pixel centre to a position on the axis, counted in entries of a colour table, and
 * copies that entry out. The constructor folds the inverse matrix and the axis into an origin and
 * two steps, which leaves Generate a linear formula.
 */
#include "PDF/Render/PDFAGG/Shadings/AxialSpanGenerator.h"

#include "Common/PlaneGeometry.h"

namespace vnx::PDF {

AxialSpanGenerator::AxialSpanGenerator(ShadingColors& colors, Point start, Point end, const Common::Matrix2D& matrix)
    : m_pixel_size(colors.GetPixelSize()), m_table(colors, std::ceil(Length(matrix.Mult(end) - matrix.Mult(start)))) {
    // The dot product of this with the way from the start runs from 0 to the last entry. For an
    // axis from (0, 0) to (10, 0) and a last entry of 20 it is (2, 0), so x = 5 gives entry 10.
    const Point per_unit = m_table.GetLast() / SquaredLength(end - start) * (end - start);
    const Common::Matrix2D inverse = matrix.Inverse();
    m_origin = Dot(per_unit, Point{inverse.m_h, inverse.m_v} - start);
    m_per_column = Dot(per_unit, {inverse.m_a, inverse.m_b});
    m_per_row = Dot(per_unit, {inverse.m_c, inverse.m_d});
}

// The first and the last entry each reach one entry's width beyond the axis.
inline const uint8_t* AxialSpanGenerator::GetColor(double position) {
    // NaN ends up here too. Between -1 and 0 the cast below cuts toward zero and gives entry 0.
    if (!(position > -1))
        return m_table.GetBefore();
    return position < m_table.GetLast() + 1 ? m_table.Lookup(static_cast<int>(position)) : m_table.GetAfter();
}

// Reuse relies on the caller passing the same scratch, untouched, from call to call.
const uint8_t* AxialSpanGenerator::Generate(uint8_t* scratch, int x, int y, int length) {
    // Most gradients run level or upright: all rows are alike, or all pixels of a row.
    if (m_per_row == 0 && x == m_in_scratch.x && length <= m_in_scratch.length)
        return scratch;
    m_in_scratch = {x, length, nullptr, 0};

    const size_t pixel_size = m_pixel_size;
    const double per_column = m_per_column, at_column_0 = m_origin + (y + 0.5) * m_per_row + 0.5 * per_column;
    if (per_column == 0) {
        const size_t size = length * pixel_size;
        ShadingColors::Put(GetColor(at_column_0), pixel_size, scratch);
        for (size_t done = pixel_size; done < size; done *= 2)
            std::memcpy(scratch + done, scratch, std::min(done, size - done));
    } else {
        uint8_t* out = scratch;
        for (int column = x; column < x + length; ++column)
            out = ShadingColors::Put(GetColor(at_column_0 + column * per_column), pixel_size, out);
    }
    return scratch;
}

}  // namespace vnx::PDF
