#include "PDF/Annots/Fields/WidgetFrame.h"

#include <algorithm>

#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/AppearanceWriter.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF::Annots {
namespace {

using annotdetail::SetDeviceColor;
using Border = Annot::BorderStyle;

bool HasBevel(const Border& border) { return border.style == Border::e_beveled || border.style == Border::e_inset; }

/// 0 for a colour that isn't gray, RGB or CMYK.
int CountComponents(const Widget& widget, GState::Side side) {
    const SDF::Obj* color = FindEntry(widget.GetSDFObj()->FindDict("MK"), side == GState::e_fill ? "BG" : "BC");
    const size_t count = ElementsOf(color).size();
    return (count == 1 || count == 3 || count == 4) && StartsWithNumbers(color, count) ? count : 0;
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
    path->GetGState()->SetLineWidth(b);
    if (border.style == Border::e_dashed)
        path->GetGState()->SetDashPattern({3}, 0);
    PaintInFrameColor(*path, widget, GState::e_stroke);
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
        TracePolygon(builder, {out_low, outer_corner, out_high, in_high, inner_corner, in_low});
        Element* band = builder.PathEnd();
        band->SetPathFill(true);
        SetDeviceColor(*band->GetGState(), GState::e_fill, gray, 1);
        writer.WriteElement(band);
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

bool HasFrameColor(const Widget& widget, GState::Side side) { return CountComponents(widget, side) > 0; }

bool PaintInFrameColor(Element& path, const Widget& widget, GState::Side side) {
    const int comp_num = CountComponents(widget, side);
    if (comp_num == 0)
        return false;
    const bool is_fill = side == GState::e_fill;
    is_fill ? path.SetPathFill(true) : path.SetPathStroke(true);
    SetDeviceColor(*path.GetGState(), side, is_fill ? widget.GetBackgroundColor() : widget.GetBorderColor(), comp_num);
    return true;
}

Page::Rotate GetFrameTurn(const Widget& widget) {
    const SDF::Obj* dict = widget.GetSDFObj();
    if (const SDF::Obj* characteristics = dict->FindDict("MK"); FindEntry(characteristics, "R")) {
        const double degrees = characteristics->FindNumber("R");
        return degrees == 90 ? Page::e_90 : degrees == 180 ? Page::e_180 : degrees == 270 ? Page::e_270 : Page::e_0;
    }
    SDF::Obj* matrix = FindEntry(FindEntry(dict->FindDict("AP"), "N", SDF::Obj::e_stream), "Matrix");
    if (!StartsWithNumbers(matrix, 6))
        return Page::e_0;
    const auto [a, b, c, d, h, v] = MatrixFromArray(matrix);
    const bool is_on_its_side = a == 0 && d == 0;
    if (is_on_its_side && b * c < 0)
        return b > 0 ? Page::e_90 : Page::e_270;
    return b == 0 && c == 0 && a < 0 && d < 0 ? Page::e_180 : Page::e_0;
}

Page::Rotate GetTextTurn(const Widget& widget) {
    const Page::Rotate turn = GetFrameTurn(widget);
    const bool has_rotation = turn != Page::e_0 || FindEntry(widget.GetSDFObj()->FindDict("MK"), "R");
    return has_rotation ? turn : annotdetail::GetPageRotation(widget);
}

CommonRect GetFrameBox(const Widget& widget) {
    const Rect rect = widget.GetRect();
    const bool is_on_its_side = GetFrameTurn(widget) % 2 == 1;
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

double GetHiddenWidth(const Widget& widget) {
    if (!widget.GetSDFObj()->FindDict("MK"))
        return 0;  // neither a frame nor a clip
    if (HasBevel(widget.GetBorderStyle()))
        return GetFrameWidth(widget);
    return HasFrameColor(widget, GState::e_stroke) ? std::max(0., GetFrameWidth(widget) - 1) : 0;
}

void WriteWidgetFrame(ElementWriter& writer, const Widget& widget) {
    if (!widget.GetSDFObj()->FindDict("MK"))
        return;
    const CommonRect box = GetFrameBox(widget);
    const Border border = widget.GetBorderStyle();
    ElementBuilder builder;
    if (Element* background = builder.CreateRect(0, 0, box.x2, box.y2);
        PaintInFrameColor(*background, widget, GState::e_fill))
        writer.WriteElement(background);
    if (border.width > 0 && HasFrameColor(widget, GState::e_stroke))
        WriteBorder(writer, widget, border, box);
    if (HasBevel(border) && widget.GetSDFObj()->FindDict("MK")->FindObj("BC"))
        WriteBevel(writer, border, box);
    WriteClip(writer, border, box);
}

SDF::Obj* SetupAppearanceForm(SDF::Obj* stream, const Widget& widget) {
    const CommonRect frame = GetFrameBox(widget);
    stream->PutMatrix("Matrix", TurnInto(frame, GetFrameTurn(widget)));
    return Annot::AddDefaultApp(stream, frame);
}

ColorPt GetWidgetBackgroundColor(const Widget& widget) {
    ColorPt rgb(1, 1, 1);
    if (const int comp_num = CountComponents(widget, GState::e_fill); comp_num > 0)
        annotdetail::ColorSpaceFromCompNum(comp_num).Convert2RGB(widget.GetBackgroundColor(), rgb);
    return rgb;
}

}  // namespace vnx::PDF::Annots
