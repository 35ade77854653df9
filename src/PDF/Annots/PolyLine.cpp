#include "PDF/Annots/PolyLine.h"

#include <utility>

#include "Common/Exception.h"
#include "Common/PlaneGeometry.h"
#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/AppearanceWriter.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF::Annots {
namespace {

using namespace annotdetail;

/// By `PolyLine::IntentType`.
constexpr struct {
    std::string_view name;
} intents[] = {{"PolygonCloud"}, {"PolyLineDimension"}, {"PolygonDimension"}, {"Unknown"}};

}  // namespace

PolyLine::PolyLine(SDF::Obj* dict) : Line(dict) {
    if (IsValid() && !dict->FindObj("Vertices"))
        WritePoint(*dict->PutArray("Vertices"), 0, {});
}

PolyLine PolyLine::Create(SDF::SDFDoc& doc, const Rect& pos) {
    PolyLine line(Annot::Create(doc, e_Polyline, pos).GetSDFObj());
    line.SetVertex(0, {pos.x1, pos.y1});
    line.SetColor({1, 0, 0});
    return line;
}

int PolyLine::GetVertexCount() const { return static_cast<int>(FindElements(&GetDict(), "Vertices").size() / 2); }

Point PolyLine::GetVertex(int index) const {
    const int count = GetVertexCount();
    VNX_CHECK(index >= 0 && index < count, "PolyLine::GetVertex(): vertex index out of bounds.");
    return ReadPoint(*GetDict().FindArray("Vertices"), index);
}

void PolyLine::SetVertex(int index, Point point) {
    WritePoint(*GetDict().FindOrPutArray("Vertices"), index, point);
    IncludePointImpl(point);
}

std::vector<Point> PolyLine::ReadVertices() const { return ReadPoints(GetDict().FindObj("Vertices")); }

PolyLine::IntentType PolyLine::GetIntentName() const {
    return FindRowByName<IntentType>(intents, GetDict().FindName("IT"));
}

void PolyLine::SetIntentName(IntentType intent) { GetDict().PutName("IT", GetRow(intents, intent).name); }

void PolyLine::ChangeRectImpl(const Rect& new_rect) {
    const std::vector<Point> vertices = ReadVertices();
    if (vertices.empty())
        return;
    const Common::Matrix2D old_to_new = ChangeRectAroundStroke(new_rect);
    for (int index = 0; const Point& vertex : vertices)
        SetVertex(index++, old_to_new.Mult(vertex));
}

void PolyLine::RefreshAppearanceImpl() {
    std::vector<Point> vertices = ReadVertices();
    if (vertices.size() < 2)
        return;
    if (vertices.size() == 2)
        vertices.insert(vertices.begin() + 1, Midpoint(vertices[0], vertices[1]));
    CommonRect box = BoundingBox(vertices);
    box.Inflate(GetBorderStyle().width / 2);
    IncludeRectImpl(box);

    AppearanceWriter writer(*this);
    WriteLineState(writer);
    // An ending draws its stretch by itself. The rest reaches just round the corner, which would gape otherwise.
    const auto split_off = [&](Point corner, Point& end, EndingStyle style) {
        if (style == e_None)
            return;
        const Point split = corner + 0.01 * (end - corner);
        DrawEnd(writer, split, std::exchange(end, split), style);
    };
    split_off(vertices[1], vertices.front(), GetStartStyle());
    split_off(vertices[vertices.size() - 2], vertices.back(), GetEndStyle());
    TracePolyline(writer.BeginPath(), vertices);
    writer.WritePath(GState::e_stroke);
    writer.End();
}

}  // namespace vnx::PDF::Annots
