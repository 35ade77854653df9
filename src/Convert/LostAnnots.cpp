#include "Convert/LostAnnots.h"

#include <algorithm>

#include "PDF/Annots/Link.h"
#include "PDF/Annots/Visibility.h"
#include "PDF/OCG/InitialContext.h"
#include "PDF/PDFDoc.h"
#include "SDF/Damage.h"

namespace vnx::PDF::convert_detail {
namespace {

/// Whether the document shows an annotation for which `is_lost` holds.
template <class Predicate>
bool HasLost(const PDFDoc& doc, Predicate is_lost) {
    const auto layers = OCG::MakeInitialContext(doc.GetSDFDoc());
    bool has_any = false;
    for (PageIterator page = doc.PageBegin(); !has_any && page != doc.PageEnd(); ++page)
        for (size_t i = 0; !has_any && i < page->GetNumAnnots(); ++i)
            SDF::SurviveDamage([&] {
                const Annot annot(page->GetAnnot(i));
                has_any = is_lost(annot) && Annots::IsShown(annot, layers.get());
            });
    return has_any;
}

}  // namespace

void NoteLostComments(const PDFDoc& doc) {
    if (HasLost(doc, [](const Annot& annot) {
            return annot.GetType() != Annot::e_Link && annot.GetType() != Annot::e_Popup;
        }))
        SDF::NoteDamage(doc.GetSDFDoc(), {.message = "Comments and form fields are left out: web pages show none"});
}

void NoteLostLinks(const PDFDoc& doc, std::initializer_list<Action::Type> kept) {
    if (HasLost(doc, [&](const Annot& annot) {
            if (annot.GetType() != Annot::e_Link)
                return false;
            const Action action = Annots::Link(annot.GetSDFObj()).GetAction();
            return action.IsValid() && std::ranges::find(kept, action.GetType()) == kept.end();
        }))
        SDF::NoteDamage(doc.GetSDFDoc(), {.message = "Some links are left out: the new format can't have them"});
}

}  // namespace vnx::PDF::convert_detail
