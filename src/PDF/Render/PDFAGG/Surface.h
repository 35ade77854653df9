#pragma once

#include <vector>

#include "PDF/Color/ColorSpace.h"
#include "PDF/Render/PDFAGG/Compositor/PixFmt.h"
#include "PDF/Render/PDFAGG/Paths/ClipStack.h"
#include "PDF/Render/PDFAGG/RenderContext.h"

namespace vnx::PDF {

class PathHinter;

/// Computes the colours of a paint that varies from place to place.
class SpanGenerator {
public:
    /// The source pixels (see `PixFmt::BlendColorSpan`) for `length` device pixels from (x, y): `scratch`, filled,
    /// or memory of the generator's own. `scratch` has room for one `SpanColor` more than is needed.
    virtual const uint8_t* Generate(uint8_t* scratch, int x, int y, int length) = 0;

protected:
    ~SpanGenerator() = default;
};

/// Something to paint on: the page, or the buffer of a group, a soft mask or a pattern cell, with its compositor,
/// its clip and the shape that is to be painted next. A painter begins a shape, adds polygons, and fills it.
class Surface {
public:
    /// A clip level for as long as it lives; levels left open inside it are closed with it.
    class ClipScope {
    public:
        explicit ClipScope(Surface& surface) : m_surface(surface), m_depth(surface.m_clip.GetDepth()) {
            surface.PushClip();
        }
        ClipScope(const ClipScope&) = delete;
        ~ClipScope() {
            while (m_surface.m_clip.GetDepth() > m_depth)
                m_surface.PopClip();
        }

    private:
        Surface& m_surface;
        size_t m_depth;
    };

    /// The pixels of a group that can go without their backdrop until a blend mode asks for it.
    class Backdrop {
    public:
        virtual void Fetch() = 0;

    protected:
        ~Backdrop() = default;
    };

    Surface(RenderContext& context, PathHinter& hinter, const PixelBuffer& buffer, const Common::Matrix2D& device_mtx);
    ~Surface();

    RenderContext& GetContext() const { return m_context; }
    PathHinter& GetHinter() const { return m_hinter; }
    PixFmt& GetPixFmt() { return m_pixels; }
    const PixFmt& GetPixFmt() const { return m_pixels; }
    ClipStack& GetClip() { return m_clip; }
    const ClipStack& GetClip() const { return m_clip; }

    /// From the space of the elements' CTMs to device pixels.
    const Common::Matrix2D& GetDeviceMatrix() const { return m_device_mtx; }
    void SetDeviceMatrix(const Common::Matrix2D& device_mtx) { m_device_mtx = device_mtx; }

    /// They start as the engine's options; masks and pattern cells differ.
    bool anti_aliasing, stroke_adjust;

    void PushClip();
    void PopClip();
    /// Narrows the clip by a quadrilateral, without touching the shape; true when anything is left.
    bool ClipToQuad(const Quad& quad);

    /// The same for the box of a page, a form, a mask or a pattern cell: an upright one keeps all the pixels it
    /// touches.
    bool ClipToContentBox(const CommonRect& box, const Common::Matrix2D& to_device);
    bool ClipToContentBox(const CommonRect& box) { return ClipToContentBox(box, m_device_mtx); }

    /// Drops the shape and begins a new one, cut to the present clip rectangle.
    ScanConverter& BeginShape(ScanConverter::FillRule rule = ScanConverter::e_non_zero);
    ScanConverter& GetShape() { return m_shape; }

    /// `PixFmt::PrepareSourceColorSpace`, with a memory of the last two colours.
    SpanColor PrepareColor(const ColorSpace& space, const ColorPt& color, double alpha);

    /// Paint the shape through the clip, as the `PixFmt` is set. The shape stays. They stop when the job is cancelled.
    void FillSolid(const SpanColor& color);
    void FillSpans(SpanGenerator& generator);

    /// Paints one colour through the clip with a ready coverage for each pixel of `covers`.
    void FillCoverage(const PixelBuffer& covers, const SpanColor& color);

    /// Paints plain source pixels through the clip, where their box says.
    void PaintPixels(const PixelBuffer& colors);

    /// Paints one run through the clip; `colors` are those of its pixels, `color` is one for them all.
    /// Threads may call these for different rows. Call `NotePainted` for the whole area first.
    void PaintRow(int y, const CoverSpan& span, const uint8_t* colors) const;
    void PaintSolidRow(int y, const CoverSpan& span, const SpanColor& color) const;

    /// A group is composited only as far as it was painted. The `Fill` calls note that themselves.
    void NotePainted(const PixelBox& box);
    const PixelBox& GetPaintedBox() const { return m_painted; }

    void SetCompOp(CompOp op);
    void SetPendingBackdrop(Backdrop* backdrop) { mp_backdrop = backdrop; }
    /// For whoever is about to read the pixels as a backdrop.
    void FetchBackdrop();

private:
    struct KnownColor {
        ColorSpace space;
        ColorPt color;
        double alpha = 0;
        SpanColor source{};
    };

    template <class Paint>
    void ClipSpan(int y, CoverSpan span, Paint&& paint) const;
    template <class Paint>
    void Sweep(RenderContext::Work kind, Paint&& paint);

    RenderContext& m_context;
    PathHinter& m_hinter;
    Common::Matrix2D m_device_mtx;
    PixFmt m_pixels;
    ClipStack m_clip;
    ScanConverter m_shape;
    PixelBox m_painted;
    Backdrop* mp_backdrop = nullptr;
    std::vector<uint8_t> m_span_colors;
    KnownColor m_known_colors[2];
    int m_older_color = 0;
};

}  // namespace vnx::PDF
