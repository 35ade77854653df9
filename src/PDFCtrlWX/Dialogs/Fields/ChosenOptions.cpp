#include "PDFCtrlWX/Dialogs/Fields/ChosenOptions.h"

#include "PDF/Forms/AcroForms.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Array.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

/// The export value or else the display text of an option.
bool IsOption(const Obj* option, const Obj* value, size_t part) {
    const auto pair = ElementsOf(option);
    const Obj* text = pair.size() >= 2 ? pair[part] : option;
    return text->IsString() && value->IsString() && text->GetAsPDFText() == value->GetAsPDFText();
}

/// /I tells options of the same text apart. Many programs leave an old one behind, so it has to agree with the value.
bool Agree(std::span<Obj* const> options, const std::vector<int>& positions, std::span<Obj* const> values) {
    if (positions.size() != values.size())
        return false;
    for (size_t i = 0; i < values.size(); ++i) {
        const bool is_there = positions[i] >= 0 && positions[i] < std::ssize(options);
        if (!is_there ||
            !(IsOption(options[positions[i]], values[i], 0) || IsOption(options[positions[i]], values[i], 1)))
            return false;
    }
    return true;
}

}  // namespace

std::vector<UString> ListOptions(const Field& field) {
    std::vector<UString> texts(FindElements(acroforms::FindTerminalNode(field.GetSDFObj()), "Opt").size());
    for (size_t i = 0; i < texts.size(); ++i)
        texts[i] = field.GetOptAt(i);
    return texts;
}

std::vector<int> GetChosenOptions(const Field& field) {
    Obj* const value = field.GetValue();
    const auto values = OneOrMany(value);
    const auto options = FindElements(acroforms::FindTerminalNode(field.GetSDFObj()), "Opt");
    std::vector<int> positions;
    field.GetSelectedIndices(positions);
    if (Agree(options, positions, values))
        return positions;

    positions.clear();
    for (const Obj* chosen : values) {
        for (const size_t part : {0, 1}) {
            const auto option = std::ranges::find_if(options, [&](const Obj* o) { return IsOption(o, chosen, part); });
            if (option == options.end())
                continue;
            positions.push_back(static_cast<int>(option - options.begin()));
            break;
        }
    }
    std::ranges::sort(positions);
    positions.erase(std::unique(positions.begin(), positions.end()), positions.end());
    if (field.GetFlag(Field::e_combo) && positions.size() > 1)
        positions.resize(1);
    return positions;
}

void SetChosenOptions(Field& field, const std::vector<int>& positions) {
    SDF::Array none;
    positions.empty() ? field.SetValue(&none) : field.SetSelectedIndices(positions);
}

void EditOptions(Field& field, const std::function<void(Field&)>& edit) {
    const bool has_choice = field.FindInheritedAttribute("V") && !GetChosenOptions(field).empty();
    edit(field);
    if (has_choice)
        SetChosenOptions(field, GetChosenOptions(field));
}

}  // namespace vnx::PDF
