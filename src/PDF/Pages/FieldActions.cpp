#include "PDF/Pages/FieldActions.h"

#include <set>

#include "PDF/Action.h"
#include "PDF/Forms/AcroForms.h"
#include "PDF/PDFDoc.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Str.h"

namespace vnx::PDF {

using SDF::Obj;
using SDF::ObjPtr;

namespace {

constexpr int e_excludes = 1 << Action::e_exclude;

/// Calls `visit` for an action and all that follow it, each with its copy, which has the same form.
template <class Visit>
void VisitActions(const Obj* original, Obj* copy, Visit visit) {
    std::set<const Obj*> seen;
    std::vector<std::pair<const Obj*, Obj*>> pending{
        {original, copy}
    };
    while (!pending.empty()) {
        const auto [action, action_copy] = pending.back();
        pending.pop_back();
        if (!IsDict(action) || !IsDict(action_copy) || !seen.insert(SDF::Identity(action)).second)
            continue;
        visit(*action, *action_copy);
        Obj *const next = action->FindObj("Next"), *const next_copy = action_copy->FindObj("Next");
        const auto followers = OneOrMany(next), copies = OneOrMany(next_copy);
        for (size_t i = 0; i < followers.size() && followers.size() == copies.size(); ++i)
            pending.emplace_back(followers[i], copies[i]);
    }
}

/// A new field takes over what its widget says, and what the field above that does.
const Obj* FindOfWidgetOrField(const Obj* original, SDF::DictKey dict, SDF::DictKey key) {
    const Obj* own = FindEntry(original->FindDict(dict), key);
    return own ? own : FindEntry(acroforms::FindTerminalNode(const_cast<Obj*>(original))->FindDict(dict), key);
}

template <class Visit>
void VisitActionsOf(const Obj* original, Obj* copy, Visit visit) {
    VisitActions(original->FindObj("A"), copy->FindObj("A"), visit);
    if (const Obj* triggers = copy->FindDict("AA"))
        for (const auto [trigger, action_copy] : triggers->Entries())
            VisitActions(FindOfWidgetOrField(original, "AA", trigger->GetNameView()), action_copy, visit);
}

void PutAll(Obj& dict, const char* key, std::vector<ObjPtr> names, bool is_list = true) {
    if (names.size() == 1 && !is_list) {
        dict.Put(key, std::move(names.front()));
        return;
    }
    Obj* list = dict.PutArray(key);
    for (ObjPtr& name : names)
        list->PushBack(std::move(name));
}

/// The copy lacks whatever the original names by reference: see IsFormNode.
void RenameFields(const Obj& named, Obj& copy, const char* key, FormMerger& form) {
    Obj *const original = const_cast<Obj*>(&named), *const named_copy = copy.FindObj(key);
    const auto copies = OneOrMany(named_copy);
    auto next_copy = copies.begin();
    std::vector<ObjPtr> names;
    for (Obj* element : OneOrMany(original)) {
        const bool is_node = IsFormNode(*element);
        const Obj* element_copy = is_node || next_copy == copies.end() ? nullptr : *next_copy++;
        const Obj* widget = form.FindNewWidget(element);
        std::vector<Field> fields;
        if (is_node || element->IsString())  // not a comment
            fields = form.FindFields(element);
        const auto keeps_name = [&](const Field& field) { return form.GetNewName(field) == field.GetName(); };
        if (widget && std::string_view(key) == "T")  // which may be one of several
            names.push_back(widget->Clone());
        else if (element_copy && (fields.empty() || (element->IsString() && std::ranges::all_of(fields, keeps_name))))
            names.push_back(element_copy->Clone());
        else
            for (const Field& field : fields)
                names.push_back(std::make_unique<SDF::Str>(form.GetNewName(field)));
    }
    if (names.empty())  // an empty list would mean all fields
        names.push_back(std::make_unique<SDF::Str>(""));
    PutAll(copy, key, std::move(names), named.IsArray());
}

/// Names all fields but those that the action leaves out. `get_name` says what they are called.
template <class GetName>
void NameFieldsToReset(const std::vector<Field>& fields, Obj& action, GetName get_name) {
    const int flags = action.FindInt("Flags");
    if (action.FindName("S") != "ResetForm" || (action.FindObj("Fields") && (flags & e_excludes) == 0))
        return;
    std::set<UString> left_out;
    for (const Obj* name : FindElements(&action, "Fields"))
        left_out.insert(TextOf(name));
    std::vector<ObjPtr> names;
    for (const Field& field : fields)
        if (const UString name = get_name(field); !acroforms::IsListed(left_out, name))
            names.push_back(std::make_unique<SDF::Str>(name));
    PutAll(action, "Fields", std::move(names));
    action.PutNumber("Flags", flags & ~e_excludes);
}

auto RenameIn(FormMerger& form) {
    return [&form](const Obj& action, Obj& copy) {
        const char* key = action.FindName("S") == "Hide" ? "T" : "Fields";
        if (const Obj* named = action.FindObj(key); named && (!named->IsArray() || named->Size() > 0))
            RenameFields(*named, copy, key, form);
        if (form.HasSeveralCopies())
            NameFieldsToReset(form.GetFields(), copy, [&](const Field& field) { return form.GetNewName(field); });
    };
}

}  // namespace

bool IsFormNode(const Obj& obj) {
    if (!obj.IsIndirect() || !obj.IsDict())
        return false;
    const std::string_view subtype = obj.FindName("Subtype");
    const bool is_node = obj.HasKey("FT") || (obj.HasKey("T") && (obj.HasKey("Kids") || obj.HasKey("Parent")));
    return subtype == "Widget" || (subtype.empty() && is_node);
}

void RenameFieldsInAction(const Obj* original, Obj* copy, FormMerger& form) {
    VisitActions(original, copy, RenameIn(form));
}

void RenameFieldsInActions(const Obj* original, Obj* copy, FormMerger& form) {
    VisitActionsOf(original, copy, RenameIn(form));
    const Obj* locked = FindOfWidgetOrField(original, "Lock", "Fields");
    if (Obj* lock_copy = copy->FindDict("Lock"); lock_copy && !ElementsOf(locked).empty())
        RenameFields(*locked, *lock_copy, "Fields", form);
}

void NameFieldsToReset(SDF::SDFDoc& doc) {
    const std::vector<Field> fields = acroforms::GetDistinctFields(doc);
    const auto get_name = [](const Field& field) { return field.GetName(); };
    const auto visit = [&](const Obj&, Obj& action) { NameFieldsToReset(fields, action, get_name); };
    for (PageIterator page = IMPL_VNX_PDFDocPageBegin(doc); page.GetPageNumber() > 0; ++page)
        for (Obj* annot : ElementsOf(page->GetAnnots()))
            if (annot->IsDict())
                VisitActionsOf(annot, annot, visit);
}

}  // namespace vnx::PDF
