#include "PDF/Annots/Markup.h"

#include "PDF/Annots/AnnotDetail.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Annots {

double Markup::GetOpacity() const { return GetDict().FindNumber("CA", 1); }

void Markup::SetOpacity(double opacity) { GetDict().PutNumber("CA", opacity); }

Date Markup::GetCreationDates() const { return annotdetail::ReadDate(GetDict(), "CreationDate"); }

void Markup::SetCreationDates(const Date& date) { annotdetail::WriteDate(GetDict(), "CreationDate", date); }

Rect Markup::GetContentRect() const {
    const CommonRect rect = GetRect();
    const Rect insets(GetDict().FindArray("RD"));
    return CommonRect(rect.x1 + insets.x1, rect.y1 + insets.y1, rect.x2 - insets.x2, rect.y2 - insets.y2).Normalized();
}

void Markup::SetContentRect(const Rect& content) {
    const CommonRect inner = content.Normalized();
    Annot::IncludeRectImpl(inner);
    const CommonRect outer = GetRect();
    GetDict().PutRect("RD", inner.x1 - outer.x1, inner.y1 - outer.y1, outer.x2 - inner.x2, outer.y2 - inner.y2);
}

void Markup::ChangeRectImpl(const Rect& new_rect) {
    const CommonRect content = GetContentRect().GetTransformedBBox(annotdetail::MapRect(GetRect(), new_rect));
    SetRect(new_rect);
    if (GetDict().FindObj("RD"))
        SetContentRect(content);
}

void Markup::IncludeRectImpl(const Rect& rect) {
    const CommonRect content = GetContentRect();
    Annot::IncludeRectImpl(rect);
    if (GetDict().FindObj("RD"))
        SetContentRect(content);
}

}  // namespace vnx::PDF::Annots
