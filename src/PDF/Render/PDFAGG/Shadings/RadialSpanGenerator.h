#pragma once

#include "PDF/Render/PDFAGG/Shadings/ShadingColorTable.h"
#include "PDF/Render/PDFAGG/Shadings/TwoCircleGradient.h"
#include "PDF/Render/PDFAGG/Surface.h"

namespace vnx::PDF {

/// Gives each pixel the colour of the circle through its corner (not its centre, as for the other shadings).
class RadialSpanGenerator final : public SpanGenerator {
public:
    struct Circle {
        Point center;
        double radius;
    };

    /// `matrix`, from the shading's space to pixels, must have an inverse.
    RadialSpanGenerator(ShadingColors& colors, Circle start, Circle end, const Common::Matrix2D& matrix);

    const uint8_t* Generate(uint8_t* scratch, int x, int y, int length) override;

private:
    const ShadingColors& m_colors;
    ShadingColorTable m_table;
    TwoCircleGradient m_gradient;
    Common::Matrix2D m_inverse;  // to the shading's space, counted from the first centre
};

}  // namespace vnx::PDF
