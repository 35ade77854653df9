#include "PDF/Annots/Square.h"

#include "PDF/Annots/ShapeAppearance.h"

namespace vnx::PDF::Annots {

Square Square::Create(SDF::SDFDoc& doc, const Rect& pos) {
    Square square(Annot::Create(doc, e_Square, pos).GetSDFObj());
    square.SetColor({1, 0, 0});
    return square;
}

void Square::RefreshAppearanceImpl() {
    WriteShapeAppearance(*this, [](ElementBuilder& path, const CommonRect& box) {
        path.Rect(box.x1, box.y1, box.Width(), box.Height());
    });
}

}  // namespace vnx::PDF::Annots
