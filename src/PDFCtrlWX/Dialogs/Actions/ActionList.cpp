#include "PDFCtrlWX/Dialogs/Actions/ActionList.h"

#include <wx/intl.h>

#include <algorithm>

#include "PDF/Annot.h"
#include "PDF/Annots/ActionChain.h"
#include "PDF/Annots/Widget.h"
#include "PDFCtrlWX/Bridges.h"
#include "SDF/Damage.h"
#include "SDF/NameText.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

using Annots::ActionChain;
using SDF::Obj;

namespace {

/// A link can have a bare destination in place of actions.
Obj* FindBareDest(const Annot& annot) {
    const Obj& dict = *annot.GetSDFObj();
    return annot.GetType() == Annot::e_Link && !dict.FindObj("A") ? dict.FindObj("Dest") : nullptr;
}

/// Before its actions change.
void MakeActionOfDest(const Annot& annot) {
    Obj& dict = *annot.GetSDFObj();
    if (!FindBareDest(annot))
        return;
    Obj* const action = dict.PutDict("A");
    action->PutName("S", "GoTo");
    action->Put("D", dict.Take("Dest"));
}

std::optional<ActionChain> FindChain(const Annot& annot, const ActionPlace& place) {
    Obj& dict = *annot.GetSDFObj();
    if (!place.is_additional)
        return ActionChain(dict, "A");
    Obj* const additional = dict.FindDict("AA");
    return additional ? std::optional(ActionChain(*additional, action_triggers[place.trigger].key)) : std::nullopt;
}

std::vector<wxString> DescribeDest(const Destination& dest) {
    const int page_num = dest.IsValid() ? dest.GetPage().GetIndex() : 0;
    const int zoom = GetZoomChoice(dest);
    return {page_num > 0 ? wxString::Format(_("Page: %d"), page_num) : _("Page: ?"),
            zoom >= 0 ? wxGetTranslation(zoom_labels[zoom]) : _("Unknown")};
}

std::vector<wxString> Describe(const Action& action) {
    std::vector<wxString> details;
    SDF::SurviveDamage(*action.GetSDFObj(), [&] {
        if (action.GetType() == Action::e_GoTo)
            details = DescribeDest(action.GetDest());
        else if (const Obj* const address = action.GetSDFObj()->FindString("URI"))
            details = {UStringToWxString(SDF::NameToText(address->GetStringView()))};
    });
    return details;
}

ActionBranch ListBranch(const Annot& annot, ActionPlace place) {
    ActionBranch branch{place, {}};
    if (const auto chain = FindChain(annot, place)) {
        for (Obj* const action : chain->GetAll()) {
            ++place.position;
            if (const auto kind = FindActionKind(action))
                branch.items.push_back({place, *kind, Describe(Action(action))});
        }
    }
    return branch;
}

}  // namespace

std::vector<ActionBranch> ListActions(const Annot& annot) {
    std::vector<ActionBranch> branches;
    const Obj& dict = *annot.GetSDFObj();
    if (Obj* const dest = FindBareDest(annot))
        branches.push_back({{}, {{{.position = 0}, ActionKind::e_goto, Describe(Action(dest))}}});
    else if (dict.FindObj("A"))
        branches.push_back(ListBranch(annot, {}));

    if (const Obj* const additional = dict.FindDict("AA"))
        for (const auto [key, value] : additional->Entries()) {
            const auto trigger = std::ranges::find_if(
                action_triggers, [name = key->GetNameView()](const ActionTrigger& row) { return row.key == name; });
            if (trigger != std::end(action_triggers))
                branches.push_back(ListBranch(annot, {static_cast<int>(trigger - action_triggers), true}));
        }
    return branches;
}

std::optional<ActionKind> FindActionKind(Obj* action) {
    const auto kind = action ? std::ranges::find(action_kinds, Action(action).GetType(), &ActionKindInfo::type)
                             : std::end(action_kinds);
    return kind != std::end(action_kinds) ? std::optional(ActionKind(kind - action_kinds)) : std::nullopt;
}

Obj* FindActionToChange(const Annot& annot, const ActionPlace& place) {
    MakeActionOfDest(annot);
    return FindAction(annot, place);
}

Obj* FindAction(const Annot& annot, const ActionPlace& place) {
    if (Obj* const dest = place.is_additional ? nullptr : FindBareDest(annot))
        return dest;
    const auto chain = FindChain(annot, place);
    return chain ? chain->Get(place.position) : nullptr;
}

void AppendAction(const Annot& annot, int trigger, const Action& action) {
    MakeActionOfDest(annot);
    Annots::Widget(annot.GetSDFObj()).AddAction(action, action_triggers[trigger].key);
}

void DeleteAction(const Annot& annot, const ActionPlace& place) {
    MakeActionOfDest(annot);
    if (auto chain = FindChain(annot, place))
        chain->Delete(place.position);
}

void MoveActionUp(const Annot& annot, const ActionPlace& place, int position) {
    auto chain = FindChain(annot, place);
    for (int i = place.position; chain && i > position; --i)
        chain->SwapUp(i);
}

int GetZoomChoice(const Destination& dest) {
    if (!dest.IsValid())
        return -1;
    switch (dest.GetFitType()) {
        case Destination::e_Fit:
            return 0;
        case Destination::e_FitH:
            return 2;
        case Destination::e_FitBH:
            return 3;
        case Destination::e_XYZ: {
            const auto numbers = dest.GetExplicitDestObj()->Elements();
            return numbers.size() > 4 && numbers[4]->IsNumber() && numbers[4]->GetNumber() >= 0.5 ? 1 : 4;
        }
        default:
            return -1;
    }
}

}  // namespace vnx::PDF
