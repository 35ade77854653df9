#include "PDF/Annots/AppearanceWriter.h"

#include "Common/Exception.h"
#include "PDF/Annots/AnnotDetail.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF::Annots {

AppearanceWriter::AppearanceWriter(Annot annot) : m_annot(annot) {
    if (SDF::Obj* existing = annot.GetAppearance(); existing && existing->IsStream()) {
        m_writer.Begin(existing, true);
    } else {
        SDF::SDFDoc* doc = annot.GetSDFObj()->GetDoc();
        VNX_CHECK(doc, "Operation on invalid object");
        m_writer.Begin(*doc, true);
    }
    TracePolygon(BeginPath(), {
                                  {0, 0}
    });
    mp_state_holder = m_builder.PathEnd();
}

void AppearanceWriter::UseBorderAsPen() {
    const Annot::BorderStyle border = m_annot.GetBorderStyle();
    GState& state = GetState();
    state.SetLineWidth(border.width);
    state.SetDashPattern(border.dash, 0);
    state.SetStrokeColorSpace(annotdetail::ColorSpaceFromCompNum(m_annot.GetColorCompNum()));
    state.SetStrokeColor(m_annot.GetColor());
}

void AppearanceWriter::WriteState() { m_writer.WriteGStateChanges(mp_state_holder); }

ElementBuilder& AppearanceWriter::BeginPath() {
    m_builder.PathBegin();
    return m_builder;
}

CommonRect AppearanceWriter::WritePath(GState::Side paint) {
    Element* path = m_builder.PathEnd();
    path->SetPathStroke(paint == GState::e_stroke);
    path->SetPathFill(paint == GState::e_fill);
    CommonRect box;
    if (!path->GetBBox(box))
        box = m_annot.GetRect();
    m_writer.WriteElement(path);
    return box;
}

void AppearanceWriter::End() { m_annot.SetAppearance(Annot::AddDefaultApp(m_writer.End(), m_annot.GetRect())); }

void TracePolygon(ElementBuilder& path, std::initializer_list<Point> points) {
    path.MoveTo(points.begin()->x, points.begin()->y);
    for (const Point& point : std::span(points).subspan(1))
        path.LineTo(point.x, point.y);
    path.ClosePath();
}

}  // namespace vnx::PDF::Annots
