#include "PDF/Pages/WidgetImport.h"

#include "PDF/Forms/AcroForms.h"
#include "PDF/Utility/Ancestry.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Damage.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

constexpr const char* inheritable_field_keys[] = {"Ff", "V", "DV", "DA", "Q", "Opt", "MaxLen"};

void CopyWidgetEntries(const Obj* from, Obj* to) {
    constexpr std::string_view tree_keys[] = {"P", "T", "Parent", "Kids", "V", "DV", "FT"};
    for (const auto [key, value] : from->Entries())
        if (std::ranges::count(tree_keys, key->GetNameView()) == 0)
            to->Put(key->GetNameView(), value);
}

/// What a field shows itself in may stand in its document's form, which doesn't come along.
Obj* FindFormDefault(Obj* original, const SDF::SDFDoc* target, std::string_view key) {
    const bool is_default = key == "DA" || key == "Q";
    return is_default && original->GetDoc() != target ? acroforms::FindInForm(Field(original), key) : nullptr;
}

}  // namespace

void ReplaceByFieldWidget(const Page& page, size_t index, Obj* original, const CopyValue& copy_value) {
    SDF::SurviveDamage(*original, [&] {
        bool was_split = false;
        const Field source(original);
        Obj* widget = acroforms::InteractiveFieldCreate(*page.GetSDFObj()->GetDoc(), source.GetName(), source.GetType(),
                                                        was_split)
                          .GetSDFObj();
        CopyWidgetEntries(page.GetAnnot(index), widget);
        widget->Put("P", page.GetSDFObj());

        Obj* field = acroforms::FindTerminalNode(widget);
        for (const std::string_view key : inheritable_field_keys) {
            Obj* value = source.FindInheritedAttribute(key);
            if (!value && !field->FindObj(key))
                value = FindFormDefault(original, page.GetSDFObj()->GetDoc(), key);
            if (!value)
                continue;
            field->Put(key, copy_value(value));
            if (widget != field)
                widget->Erase(key);
            if (was_split)  // the older widget would hide the field's value behind its own
                FindElements(field, "Kids").front()->Erase(key);
        }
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
