/*
 * Paints shapes, ready coverage and ready pixels through a clip into one pixel buffer. A painter
 * calls BeginShape, adds to the ScanConverter it gets, and calls a fill. Sweep then takes the
 * shape row by row, ClipSpan cuts each span by the clip box and the mask, and m_pixels blends what
 * is left. The shape is cut to the clip rectangle of the moment it was begun, so a clip widened
 * later brings nothing back, while a narrower one still takes effect in ClipSpan.
 */
#include "PDF/Render/PDFAGG/Surface.h"

#include <utility>

#include "PDF/Render/PDFAGG/Paths/PathHinter.h"

namespace vnx::PDF {

Surface::Surface(RenderContext& context, PathHinter& hinter, const PixelBuffer& buffer,
                 const Common::Matrix2D& device_mtx)
    : anti_aliasing(context.options.anti_aliasing),
      stroke_adjust(context.options.stroke_adjust),
      m_context(context),
      m_hinter(hinter),
      m_device_mtx(device_mtx),
      m_pixels(buffer),
      m_clip(ToRect(buffer.box), context.analysis != nullptr) {
    m_shape.SetCoverageTable(context.gamma);
    // The destructor takes the same area off again, so surface_pixels follows the surfaces that
    // are alive. The buffer's box must not change in between.
    context.surface_pixels += buffer.box.Area();
    context.Spend(buffer.box.Area(), RenderContext::e_copied_pixels);
}

Surface::~Surface() { m_context.surface_pixels -= m_pixels.GetBuffer().box.Area(); }

void Surface::NotePainted(const PixelBox& box) {
    const PixelBox visible = box.Intersection(m_clip.GetPixelBox());
    m_painted = m_painted.Union(visible);
    m_context.Spend(visible.Area(), RenderContext::e_copied_pixels);
}

void Surface::PushClip() {
    m_clip.Push();
    m_hinter.PushClipBox();
}

void Surface::PopClip() {
    // The last level stays, so one call too many does nothing, and the hinter's clip boxes are
    // popped only together with the clip's.
    if (m_clip.GetDepth() > 1) {
        m_clip.Pop();
        m_hinter.PopClipBox();
    }
}

bool Surface::ClipToQuad(const Quad& quad) {
    if (IsAxisAligned(quad))
        return m_clip.IntersectRect(QuadBounds(quad));

    // The outline gets a converter of its own, because m_shape may hold a shape that is still to
    // be filled.
    ScanConverter outline;
    outline.Reset(ToRect(m_clip.GetPixelBox()));
    outline.AddQuad(quad);
    return m_clip.IntersectPath(outline, QuadBounds(quad));
}

// The snapped corners only decide whether the box counts as upright; the clip itself is made from
// the exact ones. A right edge at 100.0000001 is first drawn in to 99.9999991 and so rounds out to
// 100, not 101.
bool Surface::ClipToContentBox(const CommonRect& box, const Common::Matrix2D& to_device) {
    const Quad corners = TransformCorners(box, to_device);
    Quad snapped = corners;
    m_hinter.SnapCorners(snapped);
    if (!IsAxisAligned(snapped))
        return ClipToQuad(corners);
    // Rounding noise must not claim another row of pixels.
    return m_clip.IntersectRect(ToRect(RoundOut(Grown(QuadBounds(corners), -1e-6), m_clip.GetPixelBox())));
}

SpanColor Surface::PrepareColor(const ColorSpace& space, const ColorPt& color, double alpha) {
    if (m_pixels.IsColorantSource())
        return m_pixels.PrepareSourceColorSpace(space, color, alpha);
    for (const KnownColor& known : m_known_colors)
        if (known.space == space && known.alpha == alpha && known.color == color)
            return known.source;

    // The slots take turns: the first miss fills slot 1, the second slot 0, the third slot 1
    // again. A hit changes nothing, so the colour replaced is the one stored earlier, even if it
    // was used last.
    m_older_color ^= 1;
    m_known_colors[m_older_color] = {space, color, alpha, m_pixels.PrepareSourceColorSpace(space, color, alpha)};
    return m_known_colors[m_older_color].source;
}

ScanConverter& Surface::BeginShape(ScanConverter::FillRule rule) {
    m_shape.Reset(m_clip.GetRect(), rule);
    return m_shape;
}

void Surface::SetCompOp(CompOp op) {
    if (op == m_pixels.GetCompOp())
        return;
    // Must come before the change, since the new mode may read a backdrop that the old one could
    // do without.
    FetchBackdrop();
    m_pixels.SetCompOp(op);
}

void Surface::FetchBackdrop() {
    // The pointer is cleared before the call, so each pending backdrop is fetched once, even if
    // Fetch leads back here.
    if (Backdrop* backdrop = std::exchange(mp_backdrop, nullptr))
        backdrop->Fetch();
}

/// Calls `paint(const CoverSpan&)` for what the clip leaves of a span.
template <class Paint>
void Surface::ClipSpan(int y, CoverSpan span, Paint&& paint) const {
    const PixelBox& box = m_clip.GetPixelBox();
    const int from = std::max(span.x, box.x1), to = std::min(span.x + span.length, box.x2);
    if (from >= to || y < box.y1 || y >= box.y2)
        return;
    // The covers move along with the left edge. A span at x 10 of length 20 in a clip from 15 to
    // 25 becomes 10 pixels from 15, with its covers starting 5 further on.
    span = {from, to - from, span.covers ? span.covers + (from - span.x) : nullptr, span.cover};

    const auto paint_covered = [&](const CoverSpan& part) {
        if (anti_aliasing) [[likely]]
            return paint(part);
        // Without anti-aliasing, each run of pixels with any coverage is painted in full. Covers
        // of 0, 40, 255, 0, 7 give a run of two pixels from the second and a run of one at the
        // fifth.
        for (int i = 0; i < part.length;) {
            const int start = i;
            while (i < part.length && (part.covers ? part.covers[i] : part.cover) != 0)
                ++i;
            if (i > start)
                paint(CoverSpan{part.x + start, i - start, nullptr, 255});
            ++i;
        }
    };
    // The mask is applied first, so without anti-aliasing a pixel is judged by the coverage that
    // the mask has left it.
    if (const ClipMask* mask = m_clip.GetMask())
        mask->Clip(y, span, paint_covered);
    else
        paint_covered(span);
}

/// Calls `paint(y, const CoverSpan&)` for the visible spans of the shape.
template <class Paint>
void Surface::Sweep(RenderContext::Work kind, Paint&& paint) {
    // Rewind starts the rows anew, which lets one shape be filled several times. The whole box is
    // noted before the first row, so it also covers rows that a cancelled job leaves out.
    m_painted = m_painted.Union(m_shape.Rewind().Intersection(m_clip.GetPixelBox()));
    uint64_t pixel_count = 0;
    for (CoverRow row; !m_context.IsCancelled() && m_shape.NextRow(row);) {
        for (const CoverSpan& span : row.spans) {
            pixel_count += span.length;
            ClipSpan(row.y, span, [&](const CoverSpan& part) { paint(row.y, part); });
        }
    }
    m_context.Spend(pixel_count, kind);
    m_context.Spend(m_shape.GetCellCount(), RenderContext::e_cells);
}

void Surface::FillSolid(const SpanColor& color) {
    Sweep(RenderContext::e_solid_pixels,
          [&](int y, const CoverSpan& s) { m_pixels.BlendSolidSpan(s.x, y, s.length, color, s.covers, s.cover); });
}

void Surface::FillSpans(SpanGenerator& generator) {
    const size_t pixel_size = m_pixels.GetSourceAlphaIndex() + 1;
    // ClipSpan lets no span through that is wider than the clip box, so one row is enough. The
    // extra SpanColor takes up what a generator writes past its last pixel, as ShadingColors::Put
    // may.
    const size_t room = m_clip.GetPixelBox().Width() * pixel_size + sizeof(SpanColor);
    if (m_span_colors.size() < room)
        m_span_colors.resize(room);

    Sweep(RenderContext::e_computed_pixels, [&](int y, const CoverSpan& s) {
        const uint8_t* colors = generator.Generate(m_span_colors.data(), s.x, y, s.length);
        m_pixels.BlendColorSpan(s.x, y, s.length, colors, s.covers, s.cover);
    });
}

void Surface::FillCoverage(const PixelBuffer& covers, const SpanColor& color) {
    const PixelBox box = covers.box.Intersection(m_clip.GetPixelBox());
    NotePainted(box);
    for (int y = box.y1; y < box.y2; ++y)
        PaintSolidRow(y, {box.x1, box.Width(), covers.At(box.x1, y), 0}, color);
}

void Surface::PaintPixels(const PixelBuffer& colors) {
    const PixelBox box = colors.box.Intersection(m_clip.GetPixelBox());
    NotePainted(box);
    for (int y = box.y1; y < box.y2 && !m_context.IsCancelled(); ++y)
        PaintRow(y, {box.x1, box.Width(), nullptr, 255}, colors.At(box.x1, y));
}

void Surface::PaintRow(int y, const CoverSpan& span, const uint8_t* colors) const {
    const ptrdiff_t pixel_size = m_pixels.GetSourceAlphaIndex() + 1;
    ClipSpan(y, span, [&](const CoverSpan& s) {
        // The clip may have cut the left end, so the colours skip as many pixels: at 4 bytes each,
        // a part that begins 3 pixels in reads from byte 12.
        m_pixels.BlendColorSpan(s.x, y, s.length, colors + (s.x - span.x) * pixel_size, s.covers, s.cover);
    });
}

void Surface::PaintSolidRow(int y, const CoverSpan& span, const SpanColor& color) const {
    ClipSpan(y, span, [&](const CoverSpan& s) { m_pixels.BlendSolidSpan(s.x, y, s.length, color, s.covers, s.cover); });
}

}  // namespace vnx::PDF
