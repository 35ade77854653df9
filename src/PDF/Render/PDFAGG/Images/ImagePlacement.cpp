#include "PDF/Render/PDFAGG/Images/ImagePlacement.h"

#include <atomic>
#include <cmath>
#include <optional>

#include "PDF/Image/ImageThreads.h"
#include "PDF/Render/PDFAGG/Geometry/PathHinter.h"
#include "PDF/Render/PDFAGG/Images/SimpleScaledSampler.h"

namespace vnx::PDF {
namespace {

constexpr int e_band_rows = 32;
/// Below this, waking a thread takes longer than the work.
constexpr size_t e_least_parallel_pixels = 1 << 20;

/// A quarter turn computed with sines leaves such noise.
void RemoveNoise(double& first, double& second) {
    constexpr double e_noise = 1.0 / 65536;
    if (std::abs(first) < e_noise && std::abs(second) < e_noise)
        first = second = 0;
}

/// The anti-aliased outline of a slanted image, from top to bottom.
class QuadCoverage {
public:
    QuadCoverage(const Quad& quad, const PixelBox& box) {
        m_shape.Reset(ToRect(box));
        m_shape.AddQuad(quad);
        m_shape.Rewind();
        m_has_row = m_shape.NextRow(m_row);
    }

    std::span<const CoverSpan> GetSpans(int y) {
        while (m_has_row && m_row.y < y)
            m_has_row = m_shape.NextRow(m_row);
        return m_has_row && m_row.y == y ? m_row.spans : std::span<const CoverSpan>();
    }

private:
    ScanConverter m_shape;
    CoverRow m_row;
    bool m_has_row;
};

}  // namespace

ImagePlacement::ImagePlacement(Surface& surface, const Common::Matrix2D& ctm)
    : m_surface(surface), m_mtx(surface.GetDeviceMatrix() * ctm) {
    RemoveNoise(m_mtx.m_a, m_mtx.m_d);
    RemoveNoise(m_mtx.m_b, m_mtx.m_c);
    if (!IsInvertible(m_mtx))
        return;
    m_quad = TransformCorners(CommonRect(0, 1, 1, 0), m_mtx);
    surface.GetHinter().SnapCorners(m_quad);
    FindBox();
}

void ImagePlacement::FindBox() { m_box = RoundOut(QuadBounds(m_quad), m_surface.GetClip().GetPixelBox()); }

void ImagePlacement::KeepTop(double fraction) {
    if (fraction >= 1)
        return;
    for (const auto& [top, bottom] : {std::pair(0, 6), std::pair(1, 7), std::pair(2, 4), std::pair(3, 5)})
        m_quad[bottom] = std::lerp(m_quad[top], m_quad[bottom], fraction);
    FindBox();
    if (fraction <= 0)
        m_box = {};
}

void ImagePlacement::PaintSpans(int threads, const std::function<PaintSpan()>& make_painter) const {
    std::atomic<int> next_band = m_box.y1;
    RunOnImageThreads(m_box.Area() < e_least_parallel_pixels ? 1 : threads, [&] {
        const PaintSpan paint = make_painter();
        const CoverSpan whole_row{m_box.x1, m_box.Width(), nullptr, 255};
        std::optional<QuadCoverage> outline;
        if (!SimpleScaledSampler::Accepts(m_mtx))
            outline.emplace(m_quad, m_box);

        for (int top; (top = next_band.fetch_add(e_band_rows)) < m_box.y2 && !m_surface.GetContext().IsAborted();)
            for (int y = top; y < std::min(top + e_band_rows, m_box.y2); ++y)
                for (const CoverSpan& span : outline ? outline->GetSpans(y) : std::span(&whole_row, 1))
                    paint(y, span);
    });
}

}  // namespace vnx::PDF
