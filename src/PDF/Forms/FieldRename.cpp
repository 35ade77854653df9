// Field::Rename: a new node takes the place of the old one, in the field tree and on the pages.

#include "Common/Exception.h"
#include "PDF/Field.h"
#include "PDF/Forms/AcroForms.h"
#include "PDF/Forms/CopiedWidgets.h"
#include "PDF/PDFDoc.h"
#include "PDF/Struct/ObjectReferences.h"
#include "PDF/Utility/Ancestry.h"
#include "PDF/Utility/Entries.h"
#include "SDF/DocImpl.h"
#include "SDF/Save/ReplacedObjects.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

/// Where only the last part of a name is new, and free, the field can stay where it is.
bool RenameInPlace(Obj* node, const UString& field_name) {
    std::u16string_view own_name = field_name.View();
    const Obj* group =
        acroforms::FindFieldPrefix(FindEntry(acroforms::GetAcroForm(*node->GetDoc()), "Fields"), own_name);
    if (!node->FindObj("T") || own_name.empty() || own_name.find(u'.') != own_name.npos ||
        !IsSameObj(group, node->FindDict("Parent")))
        return false;
    node->PutText("T", UString(own_name));
    return true;
}

/// Also removes the ancestors that have nothing else below them. Returns all that it has removed.
std::vector<Obj*> RemoveFromTree(Obj* leaf) {
    std::vector<Obj*> removed;
    for (Obj* node : Ancestry(leaf)) {
        Obj* siblings = acroforms::GetSiblings(node);
        const std::optional<size_t> index = acroforms::FindPlace(siblings, node);
        VNX_CHECK(index, "corrupt forms");
        siblings->EraseAt(*index);
        removed.push_back(node);
        if (siblings->Size() > 0)
            break;
    }
    return removed;
}

/// A node that joins an existing field takes only what describes a widget.
void CopyEntries(const Field& from, Obj* to, bool joins_field) {
    if (!joins_field)
        for (const char* key : {"Ff", "AA", "DA", "Q", "Opt", "MaxLen"})
            if (const Obj* value = from.FindInheritedAttribute(key))
                to->Put(key, value);
    if (const Obj* default_value = from.GetDefaultValue())
        to->Put("DV", default_value);

    for (const auto [name, value] : from.GetSDFObj()->Entries()) {
        const std::string_view key = name->GetNameView();
        const bool stays_behind =
            key == "Parent" || key == "V" || key == "Ff" || (joins_field && (key == "FT" || key == "T" || key == "TU"));
        if (!stays_behind && !to->FindObj(key))
            to->Put(key, value);
    }
}

/// The widgets of one field become those of another, in place of the empty one that was made for them. Returns the
/// first.
Obj* JoinWidgets(const Obj* old_field, Obj* placeholder) {
    Obj* field = placeholder->GetValue("Parent");
    Obj* widgets = field->GetValue("Kids");
    widgets->EraseAt(widgets->Size() - 1);
    const size_t first = widgets->Size();
    for (Obj* kid : FindElements(old_field, "Kids")) {
        if (!kid->IsDict())
            continue;
        kid->Put("Parent", field);
        widgets->PushBack(kid);
    }
    placeholder->GetDoc()->GetImpl().FreeObj(placeholder);
    return widgets->GetAt(first);
}

bool IsOnItsPage(const Obj* widget) {
    return acroforms::FindPlace(FindEntry(widget->FindDict("P"), "Annots", Obj::e_array), widget).has_value();
}

/// Most widgets say which page they are on. Only for others is each page searched: forms have thousands of both.
void ReplaceOnPages(SDF::SDFDoc& doc, const Obj* old_node, const Obj* new_node) {
    const auto widgets = FindElements(old_node, "Kids");
    if (!widgets.empty() && std::ranges::all_of(widgets, IsOnItsPage))
        return;  // they have been told of their new parent
    if (IsOnItsPage(old_node)) {
        Obj* annots = old_node->FindDict("P")->FindArray("Annots");
        annots->Replace(*acroforms::FindPlace(annots, old_node), new_node);
        return;
    }
    for (PageIterator page = IMPL_VNX_PDFDocPageBegin(doc); page.GetPageNumber() > 0; ++page) {
        Obj* annots = page->GetAnnots();
        const auto elements = ElementsOf(annots);
        for (size_t i = 0; i < elements.size(); ++i) {
            if (IsSameObj(elements[i], old_node))
                annots->Replace(i, new_node);
            else if (elements[i]->FindDict("Parent") == old_node)
                elements[i]->Put("Parent", new_node);
        }
    }
}

/// A field that has joined another is calculated where that one is.
void ReplaceInCalculationOrder(const SDF::SDFDoc& doc, const Obj* old_node, const Obj* new_node, bool joins_field) {
    Obj* order = FindEntry(acroforms::GetAcroForm(doc), "CO", Obj::e_array);
    while (const std::optional<size_t> place = IndexOf(order, old_node))
        joins_field || IndexOf(order, new_node) ? order->EraseAt(*place) : order->Replace(*place, new_node);
}

}  // namespace

void Field::Rename(const UString& field_name) {
    VNX_CHECK(mp_leaf_node, "corrupt forms");
    Obj* const old_node = acroforms::FindTerminalNode(mp_leaf_node);  // this may be one of several widgets
    VNX_CHECK(old_node->IsIndirect() && acroforms::FindPlace(acroforms::GetSiblings(old_node), old_node),
              "corrupt forms");
    if (field_name == GetName() || RenameInPlace(old_node, field_name))
        return;

    SDF::SDFDoc& doc = *old_node->GetDoc();
    acroforms::CopiedWidgets::List(doc);
    Field renamed = acroforms::InteractiveFieldCreate(doc, field_name, GetType());
    Obj* new_node = renamed.mp_leaf_node;
    VNX_CHECK(new_node->IsIndirect(), "corrupt forms");
    const bool joins_field = !new_node->FindObj("T");
    if (joins_field && !acroforms::GetDescendants(old_node).empty()) {
        new_node = JoinWidgets(old_node, new_node);
        renamed = Field(new_node);
    } else {
        CopyEntries(Field(old_node), new_node, joins_field);
        for (Obj* kid : FindElements(new_node, "Kids"))
            if (kid->IsDict())
                kid->Put("Parent", new_node);
    }
    if (Obj* value = Field(old_node).FindInheritedAttribute("V"))  // else the widgets may have answers of their own
        renamed.SetValue(value);

    const std::vector<Obj*> removed = RemoveFromTree(old_node);
    ReplaceOnPages(doc, old_node, new_node);
    ReplaceInCalculationOrder(doc, old_node, new_node, joins_field);
    Struct::ReplaceReferenceTo(doc, *old_node, *new_node);
    for (Obj* node : removed) {
        node->Erase("Kids");
        SDF::ObjPtr parent = node->Take("Parent");  // through which the whole form would be walked
        SDF::NoteReplaced(*node);
        if (parent)  // copies of widgets that the field didn't know still need it
            node->Put("Parent", std::move(parent));
    }
    *this = mp_leaf_node == old_node ? renamed : Field(mp_leaf_node);
}

}  // namespace vnx::PDF
