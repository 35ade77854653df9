#pragma once

#include "PDF/Annot.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"

namespace vnx::PDF::Annots {

/// Writes the normal appearance of an annotation, in page space. An existing one is rewritten in place, at `End`.
class AppearanceWriter {
public:
    explicit AppearanceWriter(Annot annot);

    /// The state of all that follows; set it before `WriteState`.
    GState& GetState() { return *mp_state_holder->GetGState(); }
    /// Takes the line width and the dashes from the border, and the stroke colour from the annotation.
    void UseBorderAsPen();
    void WriteState();

    /// Trace one path with the builder, then write it. That returns the box around it, line width included.
    ElementBuilder& BeginPath();
    CommonRect WritePath(GState::Side paint);

    /// The box of the appearance is the annotation's rectangle as it is now.
    void End();

private:
    Annot m_annot;
    ElementBuilder m_builder;
    ElementWriter m_writer;
    Element* mp_state_holder;
};

/// A closed path through the points.
void TracePolygon(ElementBuilder& path, std::initializer_list<Point> points);

}  // namespace vnx::PDF::Annots
