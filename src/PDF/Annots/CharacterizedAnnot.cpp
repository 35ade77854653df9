#include "PDF/Annots/CharacterizedAnnot.h"

#include "Common/Exception.h"
#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/Fields/NewFrames.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF::Annots {
namespace {

using SDF::Obj;

/// By `ScaleCondition`.
constexpr const char* scale_condition_names[] = {"A", "B", "S", "N"};

Obj& RequireDict(Obj* an_obj) {
    VNX_CHECK(an_obj && an_obj->IsDict(), "operation on invalid object");
    return *an_obj;
}

/// A new one where there is none.
Obj& GetOwnDict(Obj& dict, SDF::DictKey key) {
    Obj* const present = annotdetail::FindOwnDict(dict, key);
    return present ? *present : *dict.PutDict(key);
}

}  // namespace

Obj* CharacterizedAnnot::FindCharacteristic(SDF::DictKey key) const {
    return FindEntry(RequireDict(GetSDFObj()).FindDict("MK"), key);
}

Obj* CharacterizedAnnot::FindIconFit(SDF::DictKey key) const { return FindEntry(FindCharacteristic("IF"), key); }

Obj& CharacterizedAnnot::GetMKDict() { return GetOwnDict(RequireDict(GetSDFObj()), "MK"); }
Obj& CharacterizedAnnot::GetIconFitDict() { return GetOwnDict(GetMKDict(), "IF"); }

int CharacterizedAnnot::GetRotation() const {
    const Obj* degrees = FindCharacteristic("R");
    return degrees ? degrees->GetInt() : 0;
}

void CharacterizedAnnot::SetRotation(int degrees) { GetMKDict().PutNumber("R", degrees); }

int CharacterizedAnnot::GetCompNum(SDF::DictKey key) const { return std::ssize(ElementsOf(FindCharacteristic(key))); }

ColorPt CharacterizedAnnot::GetComponents(SDF::DictKey key) const {
    return GetCompNum(key) > 0 ? annotdetail::ReadColorArray(*FindCharacteristic(key)) : ColorPt();
}

void CharacterizedAnnot::SetComponents(SDF::DictKey key, const ColorPt& color, int comp_num) {
    VNX_CHECK(comp_num <= color.GetColorantNum(), "index out of bounds.");
    annotdetail::WriteColorArray(*GetMKDict().PutArray(key), color, comp_num);
    NoteNewFrame(*GetSDFObj());
}

void CharacterizedAnnot::SetBorderColor(const ColorPt& color, int comp_num) {
    SetComponents("BC", color, comp_num);
    // The border has a width of 1 anyway, but Poppler draws none unless that is said.
    Obj& dict = *GetSDFObj();
    if (comp_num > 0 && !dict.FindDict("BS") && !dict.FindArray("Border"))
        annotdetail::WriteBorderStyle(dict, BorderStyle(), /*border_only=*/true);
}

UString CharacterizedAnnot::GetCaption(SDF::DictKey key) const { return TextOf(FindCharacteristic(key)); }

// ---- How the icon is fitted

CharacterizedAnnot::IconCaptionRelation CharacterizedAnnot::GetIconCaptionRelation() const {
    const Obj* position = FindCharacteristic("TP");
    return position && position->IsNumber() ? static_cast<IconCaptionRelation>(position->GetInt()) : e_NoIcon;
}

void CharacterizedAnnot::SetIconCaptionRelation(IconCaptionRelation relation) { GetMKDict().PutNumber("TP", relation); }

CharacterizedAnnot::ScaleCondition CharacterizedAnnot::GetScaleCondition() const {
    return EnumOfName(FindIconFit("SW"), scale_condition_names, e_Always);
}

void CharacterizedAnnot::SetScaleCondition(ScaleCondition condition) {
    const bool is_known = condition >= e_Always && condition <= e_Never;
    GetIconFitDict().PutName("SW", scale_condition_names[is_known ? condition : e_Always]);
}

CharacterizedAnnot::ScaleType CharacterizedAnnot::GetScaleType() const {
    const Obj* type = FindIconFit("S");
    return type && type->IsName("A") ? e_Anamorphic : e_Proportional;
}

void CharacterizedAnnot::SetScaleType(ScaleType type) {
    GetIconFitDict().PutName("S", type == e_Anamorphic ? "A" : "P");
}

double CharacterizedAnnot::GetLeftOver(size_t axis) const {
    const auto shares = ElementsOf(FindIconFit("A"));
    return shares.size() == 2 ? shares[axis]->GetNumber() : 0;
}

void CharacterizedAnnot::SetLeftOver(size_t axis, double share) {
    double shares[] = {GetLeftOver(0), GetLeftOver(1)};
    shares[axis] = share;
    Obj* array = GetIconFitDict().PutArray("A");
    for (const double value : shares)
        array->PushBackNumber(value);
}

bool CharacterizedAnnot::GetFitFull() const {
    const Obj* is_full = FindIconFit("FB");
    return is_full && is_full->GetBool();
}

void CharacterizedAnnot::SetFitFull(bool is_full) { GetIconFitDict().PutBool("FB", is_full); }

}  // namespace vnx::PDF::Annots
