#include "PDF/Pages/WidgetImport.h"

#include "PDF/Forms/AcroForms.h"
#include "PDF/Utility/Ancestry.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Damage.h"
#include "SDF/Str.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

constexpr const char* inheritable_field_keys[] = {"Ff", "V", "DV", "DA", "Q", "Opt", "MaxLen"};
/// They, too, say something of the field rather than of one widget.
constexpr const char* other_field_keys[] = {
    "TU", "TM", "DS", "RV", "TI", "I", "Lock", "SV", acroforms::e_list_size_key};

bool Contains(const auto& keys, std::string_view key) { return std::ranges::find(keys, key) != std::end(keys); }

/// What each widget may have in its own way, as the form has it for all.
bool IsLook(std::string_view key) { return key == "DA" || key == "Q"; }

/// What a field shows itself in may stand in its document's form, which doesn't come along.
Obj* FindFormDefault(Obj* original, const SDF::SDFDoc* target, std::string_view key) {
    return IsLook(key) && original->GetDoc() != target ? acroforms::FindInForm(Field(original), key) : nullptr;
}

SDF::ObjPtr CopyFieldValue(std::string_view key, Obj* value, const FormMerger& form, const CopyValue& copy_value) {
    return key == "DA" && value->IsString() ? std::make_unique<SDF::Str>(form.RenameFont(*value)) : copy_value(value);
}

/// A new field takes all that the original has, and that its form gives it.
void FillField(Obj* field, Obj* original, const FormMerger& form, const CopyValue& copy_value) {
    for (const char* key : inheritable_field_keys) {
        const Field speaker = IsLook(key) ? Field(original) : FindSpeaker(Field(original), key);
        Obj* value = speaker.FindInheritedAttribute(key);
        if (!value && !field->FindObj(key))
            value = FindFormDefault(original, field->GetDoc(), key);
        if (value)
            field->Put(key, CopyFieldValue(key, value, form, copy_value));
    }
    const Obj *own_value = original->FindObj("V"),
              *value = FindSpeaker(Field(original), "V").FindInheritedAttribute("V");
    if (own_value && !own_value->IsEqualValue(value))
        for (const char* key : {"RV", "I"})  // the widget's own belong to a value that doesn't count
            field->Erase(key);
    const Obj* original_field = acroforms::FindTerminalNode(original);
    for (const char* key : other_field_keys)
        if (Obj* value = field->FindObj(key) ? nullptr : original_field->FindObj(key))
            field->Put(key, copy_value(value));
    const Obj* scripts = IsSameObj(original, original_field) ? nullptr : original_field->FindDict("AA");
    if (!scripts || scripts->Size() == 0)
        return;
    if (const Obj* own = field->FindDict("AA"))
        field->Put("AA", own->Resolve()->Clone());
    Obj* merged = field->FindOrPutDict("AA");
    for (const auto [trigger, action] : scripts->Entries())
        if (!merged->FindObj(trigger->GetNameView()))
            merged->Put(trigger->GetNameView(), copy_value(action));
}

/// One more widget of a field leaves that as it is, but looks as it did.
void KeepLook(Obj* widget, Obj* original, const FormMerger& form, const CopyValue& copy_value) {
    for (const char* key : {"DA", "Q"}) {
        Obj* value = Field(original).FindInheritedAttribute(key);
        if (!value)
            value = FindFormDefault(original, widget->GetDoc(), key);
        if (!value)
            continue;
        SDF::ObjPtr copy = CopyFieldValue(key, value, form, copy_value);
        if (const Obj* present = Field(widget).FindInheritedAttribute(key);
            !present || !present->IsEqualValue(copy.get()))
            widget->Put(key, std::move(copy));
    }
}

}  // namespace

bool ReplaceByFieldWidget(const Page& page, size_t index, Obj* original, FormMerger& form,
                          const CopyValue& copy_value) {
    return SDF::SurviveDamage(*original, [&] {
        const auto [widget, is_new_field] = form.AddWidget(Field(original));
        constexpr std::string_view tree_keys[] = {"P", "T", "Parent", "Kids", "V", "DV", "FT"};
        for (const auto [key, value] : page.GetAnnot(index)->Entries()) {
            const std::string_view name = key->GetNameView();
            if (!Contains(tree_keys, name) && !Contains(inheritable_field_keys, name) &&
                (is_new_field || !Contains(other_field_keys, name)))
                widget->Put(name, value);
        }
        widget->Put("P", page.GetSDFObj());
        if (is_new_field)
            FillField(widget, original, form, copy_value);
        else
            KeepLook(widget, original, form, copy_value);
        page.GetAnnots()->Replace(index, widget);
    });
}

void CopyFieldEntries(Obj* copy, Obj* original, const CopyValue& copy_value) {
    const auto copy_entry = [&](const char* key) {
        if (copy->FindObj(key))
            return;
        Obj* value = FindInherited(original, key);
        if (!value)
            value = FindFormDefault(original, copy->GetDoc(), key);
        if (value)
            copy->Put(key, copy_value(value));
    };
    copy_entry("FT");
    std::ranges::for_each(inheritable_field_keys, copy_entry);
}

}  // namespace vnx::PDF
