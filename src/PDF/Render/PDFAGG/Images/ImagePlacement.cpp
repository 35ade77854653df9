/*
 * Finds where an image lands on the device and deals out its pixels for painting. The constructor
 * leads the unit square through the matrix, snaps its corners and limits the box to the clip.
 * Split cuts the box into bands, FindRows tells which image rows a band shows, and KeepTop narrows
 * it to the decoded part; PaintSpans then shares the remaining rows among threads.
 */
#include "PDF/Render/PDFAGG/Images/ImagePlacement.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <optional>

#include "Common/Numeric.h"
#include "PDF/Image/Levels/CachedImage.h"
#include "PDF/Render/PDFAGG/Images/SimpleScaledSampler.h"
#include "PDF/Render/PDFAGG/Paths/PathHinter.h"
#include "PDF/Utility/Threads.h"

namespace vnx::PDF {
namespace {

constexpr int e_rows_per_turn = 32;
constexpr int e_narrowest_strip = 16;
/// Below this, waking a thread takes longer than the work.
constexpr size_t e_least_parallel_pixels = 1 << 20;

/// A quarter turn computed with sines leaves such noise.
void RemoveNoise(double& first, double& second) {
    // Both must be tiny: if only one of the pair is, the matrix is no quarter turn and keeps its
    // values.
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

    // Rows must be asked for in rising order, since the shape is swept only once. A row without
    // coverage gives no spans.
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
    // An image's first row lies at y = 1 of the unit square, so the corners begin with its top
    // side, and KeepTop counts on that order.
    m_quad = TransformCorners(CommonRect(0, 1, 1, 0), m_mtx);
    surface.GetHinter().SnapCorners(m_quad);
    m_box = RoundOut(QuadBounds(m_quad), surface.GetClip().GetPixelBox());
    m_is_large = m_box.Area() >= e_least_parallel_pixels;
}

bool ImagePlacement::IsAlongAxes() const { return SimpleScaledSampler::Accepts(m_mtx); }

std::pair<int, int> ImagePlacement::FindRows(int image_height, int level) const {
    const CommonRect seen =
        TransformRect(Grown(ToRect(m_box), 2), GetImagePixelMatrix(1, image_height, m_mtx).Inverse());
    // Two pixels of the given level, counted in full-size rows: at level 3 that is 16.
    const double margin = std::ldexp(2, level);
    return {Common::SaturateCast<int>(seen.y1 - margin), Common::SaturateCast<int>(seen.y2 + margin)};
}

std::vector<ImagePlacement> ImagePlacement::Split(int count) const {
    // With d at zero the image's rows run along the device's columns, so the cuts go across x
    // instead of y.
    const bool is_sideways = m_mtx.m_d == 0;
    // The image's y axis points up from its last row to its first, so a positive factor puts the
    // first row at the high end. The strips are then stored in reverse, and the list still follows
    // the image from its top.
    const bool runs_backwards = (is_sideways ? m_mtx.m_c : m_mtx.m_d) > 0;
    const auto low = is_sideways ? &PixelBox::x1 : &PixelBox::y1, high = is_sideways ? &PixelBox::x2 : &PixelBox::y2;
    const int64_t length = m_box.*high - m_box.*low;
    count = static_cast<int>(std::clamp<int64_t>(length / e_narrowest_strip, 1, count));

    std::vector<ImagePlacement> strips(count, *this);
    for (int i = 0; i < count; ++i) {
        PixelBox& box = strips[runs_backwards ? count - 1 - i : i].m_box;
        // Each strip begins where its neighbour ends, without gap or overlap: a length of 100 in 3
        // strips is cut at 33 and 66.
        box.*low = m_box.*low + static_cast<int>(length * i / count);
        box.*high = m_box.*low + static_cast<int>(length * (i + 1) / count);
    }
    return strips;
}

void ImagePlacement::KeepTop(double fraction) {
    if (fraction >= 1)
        return;
    // Pulls the two bottom corners towards the top ones: with the top at 100, the bottom at 300
    // and a fraction of 0.25, the bottom moves to 150. The fraction applies to the present
    // corners, so a second call would shorten them again.
    for (const auto& [top, bottom] : {std::pair(0, 6), std::pair(1, 7), std::pair(2, 4), std::pair(3, 5)})
        m_quad[bottom] = std::lerp(m_quad[top], m_quad[bottom], fraction);
    m_box = fraction > 0 ? RoundOut(QuadBounds(m_quad), m_box) : PixelBox{};
}

void ImagePlacement::PaintSpans(int threads, const std::function<PaintSpan()>& make_painter) const {
    std::atomic<int> next_row = m_box.y1;
    // Each thread makes its own painter and outline, because the outline remembers the row it has
    // reached.
    RunOnThreads(m_is_large ? threads : 1, [&] {
        const PaintSpan paint = make_painter();
        const CoverSpan whole_row{m_box.x1, m_box.Width(), nullptr, 255};
        std::optional<QuadCoverage> outline;
        if (!IsAlongAxes())
            outline.emplace(m_quad, m_box);

        // The counter only rises, so each thread gets its blocks of rows from top to bottom, as
        // the outline needs. Cancelling is noticed between blocks and leaves the remaining rows
        // unpainted.
        for (int top; (top = next_row.fetch_add(e_rows_per_turn)) < m_box.y2 && !m_surface.GetContext().IsCancelled();)
            for (int y = top; y < std::min(top + e_rows_per_turn, m_box.y2); ++y)
                for (const CoverSpan& span : outline ? outline->GetSpans(y) : std::span(&whole_row, 1))
                    paint(y, span);
    });
}

}  // namespace vnx::PDF
