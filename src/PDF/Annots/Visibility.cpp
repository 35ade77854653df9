#include "PDF/Annots/Visibility.h"

#include "PDF/OCG/Context.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Annots {

bool IsShown(const Annot& annot, const OCG::Context* layers, bool on_paper) {
    if (!annot.IsValid() || annot.GetFlag(Annot::e_hidden) || annot.GetSDFObj()->FindObj("removed"))
        return false;
    if (on_paper ? !annot.GetFlag(Annot::e_print) : annot.GetFlag(Annot::e_no_view))
        return false;
    return IsInVisibleLayer(annot, layers);
}

bool IsNeverShown(const Annot& annot) {
    return !IsShown(annot, nullptr) && !IsShown(annot, nullptr, /*on_paper=*/true);
}

bool IsInVisibleLayer(const Annot& annot, const OCG::Context* layers) {
    bool is_visible = true;
    if (SDF::Obj* const membership = layers ? annot.GetSDFObj()->FindDict("OC") : nullptr)
        layers->EvaluateOC(membership, is_visible);
    return is_visible;
}

}  // namespace vnx::PDF::Annots
