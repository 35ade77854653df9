/*
 * Evaluates the shading at pixel centres, either for one span at a time or, where a wide span in a
 * large area makes it worthwhile, for a band of whole rows on several threads. Generate returns a
 * pointer into the band if the span starts in it, and otherwise fills the caller's scratch.
 */
#include "PDF/Render/PDFAGG/Shadings/FunctionShadingSpanGenerator.h"

#include <algorithm>
#include <atomic>

#include "PDF/Utility/Threads.h"

namespace vnx::PDF {

namespace {

/// So many pixels are worth several threads.
constexpr int e_least_area = 64 * 64;
constexpr int e_band_pixels = 64 * 1024;

}  // namespace

FunctionShadingSpanGenerator::FunctionShadingSpanGenerator(ShadingColors& colors, const Common::Matrix2D& matrix,
                                                           const PixelBox& area)
    : m_colors(colors), m_inverse(matrix.Inverse()), m_area(area) {
    colors.GetShading().GetDomain(m_domain.x1, m_domain.x2, m_domain.y1, m_domain.y2);
}

const uint8_t* FunctionShadingSpanGenerator::Generate(uint8_t* scratch, int x, int y, int length) {
    // A span that fills half of its row shows that the shape has most of the next rows, too.
    if (!m_band.Contains(x, y) && length >= m_area.Width() / 2 && m_area.Area() >= e_least_area && PlanThreads(0) > 1)
        ComputeBand(y);
    // The band is as wide as the area, so a span that starts in it also ends in it.
    if (m_band.Contains(x, y))
        return &m_pixels[m_band.IndexOf(x, y) * m_colors.GetPixelSize()];
    Compute(m_colors, scratch, x, y, length);
    return scratch;
}

void FunctionShadingSpanGenerator::ComputeBand(int y) {
    // A width of 1000 gives 65 + 1 rows; the added one keeps a width above 65536 from giving none.
    const int rows = std::min(e_band_pixels / m_area.Width() + 1, m_area.y2 - y);
    m_band = {m_area.x1, y, m_area.x2, y + rows};
    m_pixels.resize(m_band.Area() * m_colors.GetPixelSize() + sizeof(SpanColor));
    std::atomic<int> next_row = y;
    RunOnThreads(std::min(PlanThreads(0), rows), [&] {
        // Compute needs a ShadingColors that isn't const, so each thread gets a copy of its own.
        ShadingColors colors = m_colors;
        for (int row; (row = next_row++) < m_band.y2;)
            Compute(colors, &m_pixels[m_band.IndexOf(m_band.x1, row) * colors.GetPixelSize()], m_band.x1, row,
                    m_band.Width());
    });
}

void FunctionShadingSpanGenerator::Compute(ShadingColors& colors, uint8_t* out, int x, int y, int length) const {
    for (int i = 0; i < length; ++i) {
        const Point p = m_inverse.Mult(Point{x + i + 0.5, y + 0.5});
        const SpanColor color = m_domain.Contains(p.x, p.y) ? colors.AtPoint(p.x, p.y) : colors.GetOutside();
        // The last pixel is copied at its exact size, since the bytes behind it may belong to a
        // row that another thread is writing.
        if (i + 1 < length)
            out = ShadingColors::Put(color.data(), colors.GetPixelSize(), out);
        else
            std::memcpy(out, color.data(), colors.GetPixelSize());
    }
}

}  // namespace vnx::PDF
