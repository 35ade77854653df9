#include "PDF/Annots/Redaction.h"

#include <algorithm>

#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/AppearanceWriter.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF::Annots {
namespace {

using namespace annotdetail;

/// By `Redaction::QuadForm`.
constexpr struct {
    std::string_view name;
} alignments[] = {{"Left-justified"}, {"Centered"}, {"Right-justified"}, {"None"}};

}  // namespace

Redaction Redaction::Create(SDF::SDFDoc& doc, const Rect& pos) {
    return Redaction(Annot::Create(doc, e_Redact, pos).GetSDFObj());
}

int Redaction::GetQuadPointCount() const { return CountQuadPoints(GetDict()); }

QuadPoint Redaction::GetQuadPoint(int index) const {
    return ReadQuadPoint(GetDict(), index).value_or(QuadPoint(GetRect()));
}

void Redaction::SetQuadPoint(int index, const QuadPoint& quad) { WriteQuadPoint(GetDict(), index, quad); }

SDF::Obj* Redaction::GetAppFormXO() const { return GetDict().FindObj("RO"); }

void Redaction::SetAppFormXO(SDF::Obj* form) { GetDict().Put("RO", form); }

UString Redaction::GetOverlayText() const { return FindText(&GetDict(), "OverlayText"); }

void Redaction::SetOverlayText(const UString& text) { GetDict().PutText("OverlayText", text); }

bool Redaction::GetUseRepeat() const { return GetDict().FindBool("Repeat"); }

void Redaction::SetUseRepeat(bool repeat) { GetDict().PutBool("Repeat", repeat); }

UString Redaction::GetOverlayTextAppearance() const { return FindText(&GetDict(), "DA"); }

void Redaction::SetOverlayTextAppearance(const UString& appearance) { GetDict().PutText("DA", appearance); }

Redaction::QuadForm Redaction::GetQuadForm() const {
    if (const int number = GetDict().FindInt("Q", e_None); number >= 0 && number < e_None)
        return static_cast<QuadForm>(number);
    return FindRowByName<QuadForm>(alignments, GetDict().FindName("Q"));
}

void Redaction::SetQuadForm(QuadForm form) { GetDict().PutName("Q", GetRow(alignments, form).name); }

void Redaction::RefreshAppearanceImpl() {
    AppearanceWriter writer(*this);
    writer.SetColor(GState::e_fill, {0, 0, 0});
    writer.SetColor(GState::e_stroke, GetColorCompNum() > 0 ? GetColorAsRGB() : ColorPt(1, 0, 0));
    writer.GetState().SetFillOpacity(std::min(GetOpacity(), 0.5));
    writer.GetState().SetStrokeOpacity(GetOpacity());

    CommonRect box = GetRect();
    box.Inflate(-0.5);
    ElementBuilder& path = writer.BeginPath();
    path.Rect(box.x1, box.y1, box.Width(), box.Height());
    path.ClosePath();
    writer.WritePath({.stroke = true, .fill = true});
    writer.End();
}

}  // namespace vnx::PDF::Annots
