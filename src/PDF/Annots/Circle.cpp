#include "PDF/Annots/Circle.h"

#include "PDF/Annots/ShapeAppearance.h"

namespace vnx::PDF::Annots {

Circle Circle::Create(SDF::SDFDoc& doc, const Rect& pos) {
    Circle circle(Annot::Create(doc, e_Circle, pos).GetSDFObj());
    circle.SetColor({1, 0, 0});
    return circle;
}

void Circle::RefreshAppearanceImpl() {
    WriteShapeAppearance(*this, [](ElementBuilder& path, const CommonRect& box) {
        path.MoveTo(box.x2, (box.y1 + box.y2) / 2);
        path.ArcTo(box.x1, box.y1, box.Width(), box.Height(), 0, 360);
    });
}

}  // namespace vnx::PDF::Annots
