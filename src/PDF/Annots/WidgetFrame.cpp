#include "PDF/Annots/WidgetFrame.h"

#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/AppearanceWriter.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF {
namespace {

using Annots::Widget;
using Annots::annotdetail::SetDeviceColor;
using Border = Annot::BorderStyle;

bool HasBevel(const Border& border) { return border.style == Border::e_beveled || border.style == Border::e_inset; }

/// The number of components of a colour in /MK; 0 unless it is gray, RGB or CMYK.
int CountComponents(const Widget& widget, SDF::DictKey key) {
    const SDF::Obj* color = FindEntry(widget.GetSDFObj()->FindDict("MK"), key);
    const size_t count = ElementsOf(color).size();
    return (count == 1 || count == 3 || count == 4) && StartsWithNumbers(color, count) ? count : 0;
}

void Fill(ElementWriter& writer, Element* path, const ColorPt& color, int comp_num) {
    path->SetPathStroke(false);
    path->SetPathFill(true);
    SetDeviceColor(*path->GetGState(), GState::e_fill, color, comp_num);
    writer.WriteElement(path);
}

void WriteBorder(ElementWriter& writer, const Widget& widget, const Border& border, const CommonRect& box) {
    const double b = border.width;
    ElementBuilder builder;
    builder.PathBegin();
    if (border.style == Border::e_underline) {
        builder.MoveTo(0, b / 2);
        builder.LineTo(box.x2, b / 2);
    } else {
        builder.Rect(b / 2, b / 2, box.x2 - b, box.y2 - b);
    }
    Element* path = builder.PathEnd();
    path->SetPathStroke(true);
    GState& state = *path->GetGState();
    state.SetLineWidth(b);
    if (border.style == Border::e_dashed)
        state.SetDashPattern({3}, 0);
    SetDeviceColor(state, GState::e_stroke, widget.GetBorderColor(), widget.GetBorderColorCompNum());
    writer.WriteElement(path);
}

/// Two bands inside the border: light from the upper left makes the widget look raised, shadow there sunken.
void WriteBevel(ElementWriter& writer, const Border& border, const CommonRect& box) {
    CommonRect out = box, in = box;
    out.Inflate(-border.width);
    in.Inflate(-2 * border.width);
    const Point out_low{out.x1, out.y1}, out_high{out.x2, out.y2}, in_low{in.x1, in.y1}, in_high{in.x2, in.y2};
    ElementBuilder builder;
    const auto write_band = [&](Point outer_corner, Point inner_corner, double gray) {
        builder.PathBegin();
        Annots::TracePolygon(builder, {out_low, outer_corner, out_high, in_high, inner_corner, in_low});
        Fill(writer, builder.PathEnd(), gray, 1);
    };
    write_band({out.x1, out.y2}, {in.x1, in.y2}, border.style == Border::e_beveled ? 1 : 0.50195);
    write_band({out.x2, out.y1}, {in.x2, in.y1}, 0.75293);
}

void WriteClip(ElementWriter& writer, const Border& border, const CommonRect& box) {
    const double b = border.width;
    ElementBuilder builder;
    Element* path = HasBevel(border) ? builder.CreateRect(2 * b, 2 * b, box.x2 - 4 * b, box.y2 - 4 * b)
                                     : builder.CreateRect(b, 0, box.x2, box.y2);
    path->SetPathClip(true);
    writer.WriteElement(path);
}

}  // namespace

Page::Rotate GetMKRotation(const Widget& widget) {
    const SDF::Obj* characteristics = widget.GetSDFObj()->FindDict("MK");
    const double degrees = characteristics ? characteristics->FindNumber("R") : 0;
    return degrees == 90 ? Page::e_90 : degrees == 180 ? Page::e_180 : degrees == 270 ? Page::e_270 : Page::e_0;
}

CommonRect GetFrameBox(const Widget& widget) {
    const Rect rect = widget.GetRect();
    const bool is_on_its_side = GetMKRotation(widget) % 2 == 1;
    return is_on_its_side ? CommonRect(0, 0, rect.Height(), rect.Width())
                          : CommonRect(0, 0, rect.Width(), rect.Height());
}

Common::Matrix2D TurnInto(const CommonRect& frame, Page::Rotate turn) {
    const double w = frame.x2, h = frame.y2;
    // clang-format off
    const Common::Matrix2D turns[] = {{}, {0, 1, -1, 0, w, 0}, {-1, 0, 0, -1, w, h}, {0, -1, 1, 0, 0, h}};
    // clang-format on
    return turns[turn];
}

double GetFrameWidth(const Widget& widget) {
    const Border border = widget.GetBorderStyle();
    return HasBevel(border) ? 2 * border.width : border.width;
}

void WriteWidgetFrame(ElementWriter& writer, const Widget& widget) {
    if (!widget.GetSDFObj()->FindDict("MK"))
        return;
    const CommonRect box = GetFrameBox(widget);
    const Border border = widget.GetBorderStyle();
    if (const int comp_num = CountComponents(widget, "BG"); comp_num > 0)
        Fill(writer, ElementBuilder().CreateRect(0, 0, box.x2, box.y2), widget.GetBackgroundColor(), comp_num);
    if (border.width > 0 && CountComponents(widget, "BC") > 0)
        WriteBorder(writer, widget, border, box);
    if (HasBevel(border) && widget.GetSDFObj()->FindDict("MK")->FindObj("BC"))
        WriteBevel(writer, border, box);
    WriteClip(writer, border, box);
}

SDF::Obj* SetupAppearanceForm(SDF::Obj* stream, const Widget& widget) {
    const CommonRect frame = GetFrameBox(widget);
    stream->PutMatrix("Matrix", TurnInto(frame, GetMKRotation(widget)));
    return Annot::AddDefaultApp(stream, frame);
}

ColorPt GetWidgetBackgroundColor(const Widget& widget) {
    ColorPt rgb(1, 1, 1);
    if (const int comp_num = CountComponents(widget, "BG"); comp_num > 0)
        Annots::annotdetail::ColorSpaceFromCompNum(comp_num).Convert2RGB(widget.GetBackgroundColor(), rgb);
    return rgb;
}

}  // namespace vnx::PDF
