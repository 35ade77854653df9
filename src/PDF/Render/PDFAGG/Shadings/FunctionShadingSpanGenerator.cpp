#include "PDF/Render/PDFAGG/Shadings/FunctionShadingSpanGenerator.h"

#include <algorithm>
#include <atomic>

#include "PDF/Utility/Threads.h"

namespace vnx::PDF {

namespace {

/// So many pixels are worth a thread.
constexpr int e_shortest_share = 128;

}  // namespace

FunctionShadingSpanGenerator::FunctionShadingSpanGenerator(ShadingColors& colors, const Common::Matrix2D& matrix)
    : m_colors(colors), m_inverse(matrix.Inverse()) {
    colors.GetShading().GetDomain(m_domain.x1, m_domain.x2, m_domain.y1, m_domain.y2);
}

const uint8_t* FunctionShadingSpanGenerator::Generate(uint8_t* scratch, int x, int y, int length) {
    const int shares = std::min(PlanThreads(0), length / e_shortest_share);
    if (shares <= 1) {
        Compute(m_colors, scratch, x, y, length);
        return scratch;
    }
    std::atomic<int> next_share = 0;
    RunOnThreads(shares, [&] {
        ShadingColors colors = m_colors;
        const int share = next_share++, first = length * share / shares, end = length * (share + 1) / shares;
        Compute(colors, scratch + first * colors.GetPixelSize(), x + first, y, end - first);
    });
    return scratch;
}

void FunctionShadingSpanGenerator::Compute(ShadingColors& colors, uint8_t* out, int x, int y, int length) const {
    for (int i = 0; i < length; ++i) {
        const Point p = m_inverse.Mult(Point{x + i + 0.5, y + 0.5});
        const SpanColor color = m_domain.Contains(p.x, p.y) ? colors.AtPoint(p.x, p.y) : colors.GetOutside();
        if (i + 1 < length)
            out = ShadingColors::Put(color.data(), colors.GetPixelSize(), out);
        else
            std::memcpy(out, color.data(), colors.GetPixelSize());
    }
}

}  // namespace vnx::PDF
