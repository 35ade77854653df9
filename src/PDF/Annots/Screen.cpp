#include "PDF/Annots/Screen.h"

#include "PDF/Utility/Entries.h"

namespace vnx::PDF::Annots {

Screen Screen::Create(SDF::SDFDoc& doc, const Rect& pos) {
    return Screen(Annot::Create(doc, e_Screen, pos).GetSDFObj());
}

UString Screen::GetTitle() const { return FindText(&GetDict(), "T"); }

void Screen::SetTitle(const UString& title) { GetDict().PutText("T", title); }

Action Screen::GetAction() const { return Action(GetDict().FindObj("A")); }

void Screen::SetAction(const Action& action) {
    CheckExists(action.GetSDFObj());
    GetDict().Put("A", action.GetSDFObj());
}

SDF::Obj* Screen::GetTriggerAction() const { return GetDict().FindObj("AA"); }

void Screen::SetTriggerAction(SDF::Obj* actions) { GetDict().Put("AA", actions); }

}  // namespace vnx::PDF::Annots
