#pragma once

#include "PDF/Render/PDFAGG/Shadings/ShadingColorTable.h"
#include "PDF/Render/PDFAGG/Surface.h"

namespace vnx::PDF {

/// Gives each pixel the colour of the place on the axis that its centre stands over.
class AxialSpanGenerator final : public SpanGenerator {
public:
    /// The axis must have a length, and `matrix`, from the shading's space to pixels, an inverse.
    AxialSpanGenerator(ShadingColors& colors, Point start, Point end, const Common::Matrix2D& matrix);

    const uint8_t* Generate(uint8_t* scratch, int x, int y, int length) override;

private:
    const uint8_t* GetColor(double position);

    size_t m_pixel_size;
    ShadingColorTable m_table;
    /// The position on the axis, in entries of the table, of the point (0, 0), and what a pixel adds to it.
    double m_origin, m_per_column, m_per_row;
    CoverSpan m_in_scratch{};  // the columns that were generated last
};

}  // namespace vnx::PDF
