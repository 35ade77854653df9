#include "PDFCtrlWX/Dialogs/Fields/FieldCreation.h"

#include <set>

#include "PDF/PDFDoc.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF {

using SDF::Obj;

UString MakeUniqueFieldName(const PDFDoc& doc, Field::Type type) {
    std::set<UString> taken;
    for (FieldIterator field = doc.FieldBegin(); field != doc.FieldEnd(); ++field)
        taken.insert(field->GetPartialName());
    const std::string prefix = std::string(Field::GetTypeName(type)) + "_";
    for (int i = 1;; ++i)
        if (const UString name = UString::FromUtf8(prefix + std::to_string(i)); !taken.contains(name))
            return name;
}

const char* GetDefaultWidgetName(Field::Type type, bool is_combo) {
    if (type == Field::e_choice)
        return is_combo ? "ComboBox" : "ListBox";
    return type < Field::e_choice ? Field::GetTypeName(type) : nullptr;
}

void ApplyDefaultWidgetSettings(const Annot& widget, const Annot& pattern) {
    if (!widget.IsValid() || !pattern.IsValid())
        return;
    Obj& dict = *widget.GetSDFObj();
    for (const char* const key :
         {"Type", "Subtype", "Contents", "NM", "M", "F", "AP", "AS", "Border", "C", "OC", "H", "MK", "A", "AA", "BS"})
        if (const Obj* const value = pattern.GetSDFObj()->FindObj(key))
            dict.Put(key, dict.GetDoc()->ImportObj(value, true));
}

void RemoveFromFieldArray(Obj* fields, const Obj* field) {
    std::set<const Obj*> seen;
    std::vector<Obj*> waiting = {fields};
    while (!waiting.empty()) {
        Obj* const array = waiting.back();
        waiting.pop_back();
        if (!array || !array->IsArray() || !seen.insert(SDF::Identity(array)).second)
            continue;
        if (const auto index = IndexOf(array, field)) {
            array->EraseAt(*index);
            return;
        }
        for (Obj* const element : array->Elements())
            waiting.push_back(FindEntry(element, "Kids"));
    }
}

}  // namespace vnx::PDF
