#include "PDF/Annots/Popup.h"

#include "SDF/Obj.h"

namespace vnx::PDF::Annots {

Popup Popup::Create(SDF::SDFDoc& doc, const Rect& pos) {
    Popup popup(Annot::Create(doc, e_Popup, pos).GetSDFObj());
    popup.SetFlag(e_print, false);
    return popup;
}

Annot Popup::GetParent() const { return Annot(GetDict().FindObj("Parent")); }

void Popup::SetParent(const Annot& parent) { GetDict().Put("Parent", SDF::Identity(parent.GetSDFObj())); }

bool Popup::IsOpen() const { return GetDict().FindBool("Open"); }

void Popup::SetOpen(bool is_open) { GetDict().PutBool("Open", is_open); }

}  // namespace vnx::PDF::Annots
