#include "PDF/Annots/Caret.h"

#include <array>

#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/AppearanceWriter.h"
#include "PDF/Annots/Fields/WidgetFrame.h"
#include "PDF/Utility/NameEntry.h"

namespace vnx::PDF::Annots {
namespace {

constexpr double e_margin = 0.5;
constexpr double e_sign_width = 10, e_sign_height = 15;

/// Two quarters of ellipses that rise from the lower corners to the middle of the top.
void DrawCaret(AppearanceWriter& writer, const CommonRect& box) {
    const double width = box.Width(), height = box.Height();
    writer.GetState().SetLineWidth(0.5);
    ElementBuilder& path = writer.BeginPath();
    path.MoveTo(box.x1, box.y1);
    path.ArcTo(box.x1 - width / 2, box.y1, width, 2 * height, -90, 90);
    path.ArcTo(box.x1 + width / 2, box.y1, width, 2 * height, 180, 90);
    path.LineTo(box.x1, box.y1);
    path.ClosePath();
    writer.WritePath({.stroke = true, .fill = true});
}

void DrawParagraphSign(AppearanceWriter& writer, double right, double bottom) {
    const double top = bottom + e_sign_height;
    writer.GetState().SetLineWidth(1);
    const Point outer_foot{right - 1, bottom}, outer_head{right - 1, top};
    TracePolyline(writer.BeginPath(), std::array{outer_foot, outer_head});
    writer.WritePath(GState::e_stroke);
    const Point corner{right, top}, inner_head{right - 4, top}, inner_foot{right - 4, bottom};
    TracePolyline(writer.BeginPath(), std::array{corner, inner_head, inner_foot});
    writer.WritePath(GState::e_stroke);

    ElementBuilder& bowl = writer.BeginPath();
    bowl.MoveTo(right - 4, top);
    bowl.ArcTo(right - 7.5, top - 5.5, 6, 6, 90, 180);
    writer.WritePath(GState::e_fill);
}

/// The rectangle without the room that an earlier appearance took for the sign: else it would grow each time.
CommonRect GetRectWithoutSign(const Caret& caret) {
    const CommonRect padding = caret.GetPadding();
    if (padding.x2 <= padding.x1 || padding.y1 <= padding.y2)
        return caret.GetRect();
    CommonRect rect = caret.GetContentRect();
    rect.Inflate(e_margin);
    return rect;
}

}  // namespace

Caret Caret::Create(SDF::SDFDoc& doc, const Rect& pos) { return Caret(Annot::Create(doc, e_Caret, pos).GetSDFObj()); }

const char* Caret::GetSymbol() const { return GetNameEntryText(&GetDict(), "Sy", "None"); }

void Caret::SetSymbol(std::string_view symbol) { GetDict().PutName("Sy", symbol); }

void Caret::RefreshAppearanceImpl() {
    const bool has_sign = GetDict().FindName("Sy") == "P";
    CommonRect rect = has_sign ? GetRectWithoutSign(*this) : GetRect();
    if (rect.Width() < 1.99 || rect.Height() < 1.99)
        rect.Inflate(2);
    SetRect(rect);
    SetPadding({e_margin, e_margin, e_margin, e_margin});

    AppearanceWriter writer(*this);
    for (const GState::Side side : {GState::e_stroke, GState::e_fill})
        writer.SetColor(side, GetColor(), GetColorCompNum());
    writer.SetOpacity(GetOpacity());
    DrawCaret(writer, GetContentRect());
    if (has_sign) {
        rect.x2 += e_sign_width;
        rect.y1 -= e_sign_height;
        IncludeRectImpl(rect);
        DrawParagraphSign(writer, rect.x2, rect.y1);
    }
    writer.End();

    // Upright on a page that is turned, too. One with a sign would leave its place for that.
    SDF::Obj& picture = *GetAppearance();
    picture.Erase("Matrix");
    if (const Page::Rotate rotation = annotdetail::GetPageRotation(*this); rotation != Page::e_0 && !has_sign)
        picture.PutMatrix("Matrix", TurnInto(rect, rotation));
}

}  // namespace vnx::PDF::Annots
