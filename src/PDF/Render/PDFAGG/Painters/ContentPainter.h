#pragma once

#include "Common/NestingGuard.h"
#include "PDF/IElementReader.h"
#include "PDF/Render/PDFAGG/Painters/SoftMaskPainter.h"
#include "PDF/Render/PDFAGG/Surface.h"

namespace vnx::PDF {

class TextPainter;

/// Walks the elements of the context's reader and hands each to the painter of its kind.
/// A painter serves one surface; groups, masks and pattern cells have their own.
class ContentPainter {
public:
    explicit ContentPainter(Surface& surface);

    Surface& GetSurface() const { return m_surface; }

    /// Draws the rest of the reader's present level. An element that fails is reported, and the next one drawn.
    /// The overlap analysis gives ids to the elements unless they are parts of one (`numbering` off).
    void DrawElements(bool numbering = true);

    /// Opens a level with `begin(IElementReader&)`, draws it and closes it.
    template <class Begin>
    void DrawNested(Begin begin, bool numbering = false) {
        const Common::NestingGuard guard(m_context.depth, Common::Limits::e_max_render_nesting);
        begin(*m_context.reader);
        DrawAndEnd(numbering);
    }

    /// Sets the blend mode and the soft mask of the reader's current element, which paints only within `area`.
    /// False when the mask lets nothing through.
    bool PrepareCompositing(const GState& state, const PixelBox& area);

private:
    struct Level;

    void DrawAndEnd(bool numbering);
    bool MustStop() const;
    bool Step(Level& level);
    void DrawElement(Element& element, Level& level);
    void DrawPathElement(Element& element);
    void DrawImageElement(Element& element);
    void DrawShadingElement(Element& element);
    void DrawForm(Element& element, bool numbering);

    PixelBox FindVisibleArea(const Element& element) const;

    Surface& m_surface;
    RenderContext& m_context;
    SoftMaskPainter m_soft_masks;
};

}  // namespace vnx::PDF
