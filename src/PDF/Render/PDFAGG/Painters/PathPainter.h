#pragma once

#include "PDF/Content/ElementQueries.h"
#include "PDF/GState.h"
#include "PDF/Render/PDFAGG/Compositor/PixFmt.h"
#include "PDF/Render/PDFAGG/Geometry/DeviceGeometry.h"

namespace vnx::PDF {

class Element;
class Surface;

enum class PaintOp { e_fill, e_stroke };

inline GState::Side SideOf(PaintOp op) { return op == PaintOp::e_fill ? GState::e_fill : GState::e_stroke; }

inline double GetOpacity(const GState& state, PaintOp op) {
    return op == PaintOp::e_fill ? state.GetFillOpacity() : state.GetStrokeOpacity();
}

inline bool IsOverprinting(const GState& state, PaintOp op) {
    return op == PaintOp::e_fill ? state.GetFillOverprint() : state.GetStrokeOverprint();
}

inline bool IsNormal(GState::BlendMode mode) { return mode == GState::e_bl_compatible || mode == GState::e_bl_normal; }

inline bool IsPattern(const GState& state, PaintOp op) { return IsPattern(state.GetPaint(SideOf(op))); }

/// While it lives, the surface is set to paint with the plain colour that a state has for `op`.
class SolidPaint {
public:
    SolidPaint(Surface& surface, const GState& state, PaintOp op);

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

/// Paints the surface's shape with the colour or pattern, opacity and overprint that `element` has for `op`.
void PaintShape(Surface& surface, Element& element, PaintOp op);

}  // namespace vnx::PDF
