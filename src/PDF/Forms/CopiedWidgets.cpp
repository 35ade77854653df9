#include "PDF/Forms/CopiedWidgets.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "PDF/Forms/AcroForms.h"
#include "PDF/PDFDoc.h"
#include "PDF/Utility/Ancestry.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Damage.h"

namespace vnx::PDF::acroforms {
namespace {

using SDF::Obj;

/// Beside the old buttons, the new ones would get wrong texts: these stand in /Opt, in the order of /Kids.
bool HasNumberedTexts(Obj* widget) {
    const Obj* const type = FindInherited(widget, "FT");
    return type && type->IsName("Btn") && FindInherited(widget, "Opt");
}

/// Null for a field that is its own widget.
Obj* FindSiblings(const Obj* annot) {
    const bool is_nameless = IsDict(annot) && annot->FindName("Subtype") == "Widget" && !annot->HasKey("T");
    return is_nameless ? FindEntry(FindParent(annot), "Kids", Obj::e_array) : nullptr;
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
        Obj* const kids = FindSiblings(widget);
        if (!kids)
            continue;
        const auto [known, is_new] = are_gone.try_emplace(SDF::Identity(kids), false);
        if (is_new)
            known->second = std::ranges::none_of(kids->Elements(), [&](const Obj* kid) {
                return shown.contains(SDF::Identity(kid)) || FindEntry(kid, "T");  // a group of fields has no widgets
            });
        if (known->second && !HasNumberedTexts(widget))
            kids->PushBack(widget);
    }
}

}  // namespace

void CopiedWidgets::OnPageRemoved(const Obj& page) {
    if (m_are_due)
        return;
    bool has_widgets = true;
    SDF::SurviveDamage([&] { has_widgets = std::ranges::any_of(FindElements(&page, "Annots"), FindSiblings); });
    m_are_due = has_widgets;
}

void CopiedWidgets::List(SDF::SDFDoc& doc) {
    auto* const copied = doc.GetImpl().FindAttachment<CopiedWidgets>();
    if (copied && std::exchange(copied->m_are_due, false))
        SDF::SurviveDamage(*doc.GetTrailer(), [&] { ListWidgets(doc); });
}

}  // namespace vnx::PDF::acroforms
