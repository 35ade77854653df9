#pragma once

#include <functional>
#include <initializer_list>
#include <span>
#include <vector>

#include "PDF/Annot.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"

namespace vnx::PDF::Annots {

/// Writes the normal appearance of an annotation, in page space. An existing one is rewritten in place, at `End`,
/// unless another annotation uses it too.
class AppearanceWriter {
public:
    struct Painting {
        bool stroke = false, fill = false;
        bool winding = false;  ///< Else it fills by the even-odd rule.
    };
    enum Target { e_reuse_stream, e_new_stream };

    explicit AppearanceWriter(Annot annot, Target target = e_reuse_stream);

    /// For text, groups and whatever else is no plain path.
    ElementBuilder& GetBuilder() { return m_builder; }
    ElementWriter& GetWriter() { return m_writer; }

    /// The state of all that follows; set it before `WriteState`.
    GState& GetState() { return *mp_state_holder->GetGState(); }
    /// Takes the line width and the dashes from the border, and the stroke colour from the annotation.
    void UseBorderAsPen();
    /// 1 component is gray, 3 are RGB, any other number CMYK.
    void SetColor(GState::Side side, const ColorPt& color, int comp_num = 3);
    /// Of strokes and fills alike.
    void SetOpacity(double opacity);
    void WriteState();

    /// Trace one path with the builder, then write it. That returns the box around it, line width included.
    ElementBuilder& BeginPath();
    CommonRect WritePath(Painting painting);
    CommonRect WritePath(GState::Side side) { return WritePath({side == GState::e_stroke, side == GState::e_fill}); }

    /// As the function of that name, with a text object around it.
    CommonRect WriteCenteredText(const UString& text, const Font& font, double size, const Common::Matrix2D& frame);

    /// The box of the appearance is the annotation's rectangle as it is now.
    void End();

private:
    Annot m_annot;
    bool m_was_shared;
    ElementBuilder m_builder;
    ElementWriter m_writer;
    Element* mp_state_holder;
};

/// A new appearance that draws the old one as a whole, in a state that `change` makes: blended, or see-through. `rect`
/// is the annotation's. Null for one without an area.
SDF::Obj* DrawAsGroup(SDF::Obj& appearance, const CommonRect& rect, const std::function<void(GState&)>& change);

/// The dashes that the annotation's lines have: none for solid ones, though many programs leave a /D beside them.
/// Those count that /Border has, too, as `SetBorderStyle` writes them.
std::vector<double> GetDrawnDashes(const Annot& annot);

/// An open path through the points, of which there must be one at least.
void TracePolyline(ElementBuilder& path, std::span<const Point> points);
/// A closed path through the points.
void TracePolygon(ElementBuilder& path, std::initializer_list<Point> points);
/// A closed path around the box, with those radii at its corners.
void TraceRoundedRect(ElementBuilder& path, const CommonRect& box, double hr, double vr);

}  // namespace vnx::PDF::Annots
