#pragma once

#include <vector>

#include "PDF/Render/PDFAGG/Shadings/ShadingColors.h"
#include "PDF/Render/PDFAGG/Surface.h"

namespace vnx::PDF {

/// Evaluates a function-based shading at the centre of each pixel.
class FunctionShadingSpanGenerator final : public SpanGenerator {
public:
    /// `matrix`, from the function's domain to pixels, must have an inverse. Only pixels of `area` may be asked for.
    FunctionShadingSpanGenerator(ShadingColors& colors, const Common::Matrix2D& matrix, const PixelBox& area);

    const uint8_t* Generate(uint8_t* scratch, int x, int y, int length) override;

private:
    /// The next rows of the area from `y` on, side by side.
    void ComputeBand(int y);
    /// Writes no byte beyond the pixels.
    void Compute(ShadingColors& colors, uint8_t* out, int x, int y, int length) const;

    ShadingColors& m_colors;
    Common::Matrix2D m_inverse;
    CommonRect m_domain;
    PixelBox m_area, m_band;
    std::vector<uint8_t> m_pixels;  // of the band
};

}  // namespace vnx::PDF
