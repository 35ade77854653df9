#include "PDF/Annots/Polygon.h"

#include "PDF/Annots/AppearanceWriter.h"

namespace vnx::PDF::Annots {

Polygon Polygon::Create(SDF::SDFDoc& doc, const Rect& pos) {
    Polygon polygon(Annot::Create(doc, e_Polygon, pos).GetSDFObj());
    polygon.SetVertex(0, {(pos.x1 + pos.x2) / 2, (pos.y1 + pos.y2) / 2});
    polygon.SetColor({1, 0, 0});
    return polygon;
}

void Polygon::RefreshAppearanceImpl() {
    const std::vector<Point> vertices = ReadVertices();
    if (vertices.size() < 2)
        return;

    AppearanceWriter writer(*this, AppearanceWriter::e_new_stream);
    WriteLineState(writer);
    ElementBuilder& path = writer.BeginPath();
    TracePolyline(path, vertices);
    path.ClosePath();
    IncludeRectImpl(
        writer.WritePath({.stroke = GetColorCompNum() > 0, .fill = GetInteriorColorCompNum() > 0, .winding = true}));
    writer.End();
}

}  // namespace vnx::PDF::Annots
