#include "PDF/Annots/ShapeAppearance.h"

#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/AppearanceWriter.h"

namespace vnx::PDF::Annots {
namespace {

/// Where the middle of the outline runs. The rectangle of a shape that is too small for its border grows.
CommonRect MakeRoomForBorder(Markup& shape, double width) {
    CommonRect box = shape.GetContentRect(), rect = shape.GetRect();
    if (!box.ApproxEqual(rect))
        return box;
    constexpr double e_rounding = 0.001;  // one that has grown for its border has just that room
    if (annotdetail::IsLargerThan(box, width - e_rounding)) {
        box.Inflate(-width / 2);
    } else {
        rect.Inflate(width / 2);
        shape.SetRect(rect);
    }
    return box;
}

}  // namespace

void WriteShapeAppearance(Markup shape, void (*trace)(ElementBuilder& path, const CommonRect& box)) {
    const double width = shape.GetBorderStyle().width;
    const CommonRect box = MakeRoomForBorder(shape, width);

    AppearanceWriter writer(shape);
    writer.UseBorderAsPen();
    writer.SetColor(GState::e_fill, shape.GetInteriorColor(), shape.GetInteriorColorCompNum());
    writer.SetOpacity(shape.GetOpacity());
    if (shape.GetSDFObj()->FindName("IT") == "AreaHighlight")
        writer.GetState().SetBlendMode(GState::e_bl_multiply);
    ElementBuilder& path = writer.BeginPath();
    trace(path, box);
    path.ClosePath();
    writer.WritePath({.stroke = shape.GetColorCompNum() > 0, .fill = shape.GetInteriorColorCompNum() > 0});
    writer.End();
}

}  // namespace vnx::PDF::Annots
