#pragma once

#include "PDF/Content/ElementQueries.h"
#include "PDF/GState.h"
#include "PDF/Geometry/DeviceGeometry.h"
#include "PDF/Render/PDFAGG/Compositor/PixFmt.h"

namespace vnx::PDF {

class Element;
class Surface;

/// While it lives, the surface is set to paint with the plain colour that a state has for `side`.
class SolidPaint {
public:
    SolidPaint(Surface& surface, const GState& state, GState::Side side);

    const SpanColor& GetColor() const { return m_color; }

private:
    PixFmt::PaintScope m_scope;
    SpanColor m_color;
};

/// A path in the user space of an element, and what is to be done with it.
struct PathPaint {
    PathView path;
    bool fill = false, stroke = false, clip = false;
    bool winding_fill = true, winding_clip = true;
    bool is_glyph = false;  ///< glyphs are neither hinted nor widened

    /// What a path element asks for.
    static PathPaint Of(Element& element);
};

/// Fills, strokes and clips, in that order, with the CTM and the graphics state of `element`.
void DrawPath(Surface& surface, Element& element, const PathPaint& paint);

/// Paints the surface's shape with the colour or pattern, opacity and overprint that `element` has for `side`.
void PaintShape(Surface& surface, Element& element, GState::Side side);

}  // namespace vnx::PDF
