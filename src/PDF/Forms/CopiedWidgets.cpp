#include "PDF/Forms/CopiedWidgets.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "Common/Ascii.h"
#include "PDF/Forms/AcroForms.h"
#include "PDF/PDFDoc.h"
#include "PDF/Utility/Ancestry.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Damage.h"

namespace vnx::PDF::acroforms {
namespace {

using SDF::Obj;

/// Buttons have their texts in /Opt, in the order of /Kids. Beside the old ones, the new would find theirs by number
/// only.
bool FindsText(Obj* widget) {
    const Obj* const type = FindInherited(widget, "FT");
    return !type || !type->IsName("Btn") || !FindInherited(widget, "Opt") ||
           std::ranges::all_of(GetOnStateName(widget), Ascii::IsDigit);
}

void ListWidgets(SDF::SDFDoc& doc) {
    std::vector<Obj*> widgets;
    std::unordered_set<const Obj*> shown;
    for (PageIterator page = IMPL_VNX_PDFDocPageBegin(doc); page.GetPageNumber() > 0; ++page)
        for (Obj* annot : ElementsOf(page->GetAnnots()))
            if (annot->IsIndirect() && annot->FindName("Subtype") == "Widget" && shown.insert(annot).second)
                widgets.push_back(annot);

    std::unordered_map<const Obj*, bool> are_gone;  // by /Kids: whether no page shows one of them
    for (Obj* widget : widgets) {
        Obj* const field = widget->FindDict("Parent");
        Obj* const kids = field && !widget->HasKey("T") ? field->FindArray("Kids") : nullptr;
        if (!kids)
            continue;
        const auto [known, is_new] = are_gone.try_emplace(SDF::Identity(kids), false);
        if (is_new)
            known->second = std::ranges::none_of(kids->Elements(), [&](const Obj* kid) {
                return shown.contains(SDF::Identity(kid)) || FindEntry(kid, "T");  // a group of fields has no widgets
            });
        if (known->second && FindsText(widget))
            kids->PushBack(widget);
    }
}

}  // namespace

void CopiedWidgets::List(SDF::SDFDoc& doc) {
    auto* const copied = doc.GetImpl().FindAttachment<CopiedWidgets>();
    if (copied && std::exchange(copied->m_are_due, false))
        SDF::SurviveDamage(*doc.GetTrailer(), [&] { ListWidgets(doc); });
}

}  // namespace vnx::PDF::acroforms
