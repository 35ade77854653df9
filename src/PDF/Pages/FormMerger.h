#pragma once

#include <functional>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "PDF/Field.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

/// The name for one more widget of that type, or for a new field where none is given. If something else has it, it gets
/// a number: "Name_2", "Name_3" and so on.
VNX_API UString FindFieldName(const SDF::SDFDoc& doc, const UString& name, std::optional<Field::Type> type = {});

/// Makes a value of the source usable in the target.
using CopyValue = std::function<SDF::ObjPtr(SDF::Obj* value)>;

/// Who says it for a field that comes: the field itself, or the widget where that has no such entry. Forms that were
/// merged elsewhere have both. Each widget of a signature field speaks for itself, but none for the texts of buttons.
Field FindSpeaker(const Field& widget, SDF::DictKey key);

/// Brings fields of one document into the form of another, where all that is there stays as it is. Pages of one form
/// share their fields. But two copies that people have filled in keep their answers apart, so that nothing typed into
/// one appears in the other: where they differ, all fields of the newcomer whose names are taken are called "Name_2",
/// "Name_3" and so on.
class FormMerger {
public:
    struct Place {
        SDF::Obj* widget;
        bool is_new_field;  ///< It has nothing yet but its name and type. Otherwise it is one more widget of a field.
    };

    /// With one document for both, it finds places for the widgets of copied pages.
    FormMerger(SDF::SDFDoc& target, SDF::SDFDoc& source) : m_target(target), m_source(source) {}

    Place AddWidget(const Field& original);

    /// What the field is called in the target, or will be once one of its widgets arrives.
    UString GetNewName(const Field& original);
    /// What differs from that which has its name gets another name. To be called before fields come: they may need it.
    VNX_API void MergeResources(const CopyValue& copy_value);
    void MergeScripts(const CopyValue& copy_value);
    /// The fields that have come calculate their values after those that were there, unless they got another name:
    /// scripts go by that.
    void MergeCalculationOrder();
    /// A default appearance of the source, with the font's name in the target.
    VNX_API std::string RenameFont(const SDF::Obj& default_appearance) const;

    /// Whether copies of a form lie side by side, so that "all fields" is no longer what it was in each.
    bool HasSeveralCopies() const;
    /// All of the source.
    const std::vector<Field>& GetFields();
    /// What has come for a widget of the source; null if nothing has.
    SDF::Obj* FindNewWidget(const SDF::Obj* original) const;
    /// The fields that `named`, a name or a dictionary, stands for in the source; none if it isn't part of the form.
    std::vector<Field> FindFields(SDF::Obj* named) const;

private:
    struct Slot {
        UString name;
        SDF::Obj* field;  ///< Null if the name is free.
    };

    int GetNumber();
    int ChooseNumber();
    Slot FindSlot(const Field& original);
    bool IsPartOf(int copy, const Field& original, SDF::Obj* field, int number_in_name) const;

    SDF::SDFDoc& m_target;
    SDF::SDFDoc& m_source;
    int m_number = 0;  ///< That of the copy among those in the target; 0 until it is known.
    std::vector<Field> m_fields;
    std::unordered_map<const SDF::Obj*, UString> m_new_names;
    std::unordered_map<const SDF::Obj*, SDF::Obj*> m_new_widgets;
};

}  // namespace vnx::PDF
