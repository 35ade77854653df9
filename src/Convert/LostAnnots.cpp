#include "Convert/LostAnnots.h"

#include <algorithm>

#include "PDF/Annots/Link.h"
#include "PDF/Annots/Visibility.h"
#include "PDF/OCG/InitialContext.h"
#include "PDF/PDFDoc.h"
#include "SDF/Damage.h"

namespace vnx::PDF::convert_detail {

void NoteLostLinks(const PDFDoc& doc, std::initializer_list<Action::Type> kept) {
    const auto layers = OCG::MakeInitialContext(doc.GetSDFDoc());
    const auto is_lost = [&](const Annot& annot) {
        if (annot.GetType() != Annot::e_Link || !Annots::IsShown(annot, layers.get()))
            return false;
        const Action action = Annots::Link(annot.GetSDFObj()).GetAction();
        return action.IsValid() && std::ranges::find(kept, action.GetType()) == kept.end();
    };
    bool has_lost = false;
    for (PageIterator page = doc.PageBegin(); !has_lost && page != doc.PageEnd(); ++page)
        for (size_t i = 0; !has_lost && i < page->GetNumAnnots(); ++i)
            SDF::SurviveDamage([&] { has_lost = is_lost(Annot(page->GetAnnot(i))); });
    if (has_lost)
        SDF::NoteDamage(doc.GetSDFDoc(), {.message = "Some links are left out: the new format can't have them"});
}

}  // namespace vnx::PDF::convert_detail
