#pragma once

#include "PDF/PathData.h"
#include "PDF/Render/PDFAGG/Painters/PathPainter.h"

namespace vnx::PDF {

class ContentPainter;
class OverlapAnalysis;
struct CharData;

/// Draws the text objects of one content stream. Text in a clipping mode narrows the clip at the end of its object.
class TextPainter {
public:
    explicit TextPainter(ContentPainter& painter);

    void Begin();
    /// `text` is the reader's current element.
    void Draw(Element& text);
    void End();

private:
    class GlyphPlacement;

    void DrawOutlineGlyphs(Element& text);
    void PaintFromCache(Element& text, const GlyphPlacement& placement);
    void PaintOutline(Element& text, const GlyphPlacement& placement, const CharData& character, PathPaint paint);
    void AddToClip(Element& text, const GlyphPlacement& placement);
    void MarkForAnalysis(OverlapAnalysis& analysis, const GState& state, const PathPaint& paint) const;

    ContentPainter& m_painter;
    Surface& m_surface;
    bool m_is_open = false;
    bool m_is_clipping = false;
    PathData m_glyph;  // in user space
    PathData m_clip;   // in device pixels
};

}  // namespace vnx::PDF
