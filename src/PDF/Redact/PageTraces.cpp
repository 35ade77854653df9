#include "PDF/Redact/PageTraces.h"

#include <algorithm>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "PDF/Annots/AppearanceFit.h"
#include "PDF/Forms/AcroForms.h"
#include "PDF/PDFDoc.h"
#include "PDF/Struct/ObjectReferences.h"
#include "PDF/Text/TextExtractorImpl.h"
#include "PDF/Text/TextPageBuilder.h"
#include "PDF/Utility/Ancestry.h"
#include "PDF/Utility/Entries.h"
#include "PDF/Writer/BorrowedResources.h"
#include "SDF/DocImpl.h"
#include "SDF/NumberTree.h"
#include "SDF/ObjGraph.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF::Redact {

using SDF::Obj;

namespace {

/// The last is that of an artifact, such as a page number.
constexpr const char* e_replacement_texts[] = {"ActualText", "Alt", "E", "Phoneme", "Contents"};

void EraseAllEntries(Obj& dict) {
    while (dict.DictBegin() != dict.DictEnd())
        dict.Erase(dict.DictBegin());
}

void EraseStrings(Obj& dict) {
    std::vector<std::string> keys;
    for (const auto [key, value] : dict.Entries())
        if (value->IsString())
            keys.emplace_back(key->GetName());
    for (const std::string& key : keys)
        dict.Erase(key);
}

CommonRect ReadRect(const Obj& annot) {
    Obj* rect = annot.FindArray("Rect");
    return rect && rect->Size() >= 4 ? Rect(rect).Normalized() : CommonRect();
}

/// A hidden text may lie beyond the rectangle, and is found there.
bool LosesText(const Page& page, const Annot& annot, const AreaFinder& areas) {
    if (GetAppearances(*annot.GetSDFObj()).empty())
        return false;
    TextPageBuilder texts;
    texts.ReadAnnot(page, annot);
    TextExtractorImpl store;
    texts.WriteLayout(store);
    for (size_t i = 0; i < store.GetCharQuads().GetCount(); ++i)
        if (const CommonRect box = GetQuadBBox(store.GetCharQuads()[i]); IsCharRemoved({&box, 1}, areas))
            return true;
    return false;
}

/// Attributes of an element, or of a class of elements. Their strings describe the content, as a table's summary does,
/// or repeat it, as Word does with formulas. What other programs note there of their own may be any text.
void EraseAttributeTexts(Obj& owner, SDF::DictKey key) {
    const auto are_user_properties = [](const Obj* attributes) {
        return attributes->HasDict() && attributes->FindName("O") == "UserProperties";
    };
    Obj* const attributes = owner.FindObj(key);
    if (!attributes)
        return;
    if (are_user_properties(attributes))
        return owner.Erase(key);
    for (size_t i = attributes->IsArray() ? attributes->Size() : 0; i-- > 0;)
        if (are_user_properties(attributes->GetAt(i))) {
            if (i + 1 < attributes->Size() && attributes->GetAt(i + 1)->IsNumber())  // its revision
                attributes->EraseAt(i + 1);
            attributes->EraseAt(i);
        }
    for (Obj* owned : OneOrMany(attributes))
        if (owned->HasDict())
            EraseStrings(*owned);
}

/// Also where it is seen: on a page that is turned, notes hang beside their rectangle.
bool IsUntouched(const Page& page, Obj* entry, const AreaFinder& areas) {
    const CommonRect rect = ReadRect(*entry);
    const Annot annot(entry);
    return ClassifyBox(rect, areas) == e_untouched &&
           ClassifyBox(Annots::GetShownRect(annot, page.GetRotation(), rect), areas) == e_untouched &&
           !LosesText(page, annot, areas);
}

/// What an annotation says, and the address of a link.
std::pair<UString, UString> GetTexts(const Obj& annot) {
    return {FindText(&annot, "Contents"), FindText(annot.FindDict("A"), "URI")};
}

/// Of a reference.
void EraseElement(Obj& array, const Obj* value) {
    for (size_t i = array.Size(); i-- > 0;)
        if (array.GetAt(i)->IsEqual(value))
            array.EraseAt(i);
}

/// Empties a widget's dictionary, and takes it and each field above it that has nothing else out of the form.
void RemoveWidget(SDF::SDFDoc& doc, Obj* node) {
    Obj* form = doc.GetRoot()->FindDict("AcroForm");
    for (std::set<const Obj*> seen; node && seen.insert(SDF::Identity(node)).second;) {
        Obj* parent = acroforms::FindParent(node);
        const Obj* owner = parent ? parent : form;
        Obj* siblings = owner ? owner->FindArray(parent ? "Kids" : "Fields") : nullptr;
        EraseAllEntries(*node);
        if (siblings)
            EraseElement(*siblings, node);
        node = parent && siblings && siblings->Size() == 0 ? parent : nullptr;
    }
}

std::vector<SDF::Indirect*> ListUnused(const SDF::SDFDoc& doc) {
    std::vector<SDF::Indirect*> all;
    for (uint32_t number = 1; number < doc.XRefSize(); ++number)
        if (SDF::Indirect* record = doc.GetImpl().GetObj(number); record->GetObjNum() == number && !record->IsFree())
            all.push_back(record);
    return SDF::SelectUnreferenced(doc, std::move(all));
}

}  // namespace

bool HasReplacementText(const Obj& dict) {
    return std::ranges::any_of(e_replacement_texts, [&](const char* key) { return dict.HasKey(key); });
}

void EraseReplacementText(Obj& dict) {
    for (const char* key : e_replacement_texts)
        if (dict.HasKey(key))
            dict.Erase(key);
}

Obj* FindStructElement(const SDF::SDFDoc& doc, const Obj& object) {
    const Obj* root = doc.GetRoot()->FindDict("StructTreeRoot");
    Obj* tree = root ? root->FindDict("ParentTree") : nullptr;
    const int key = object.FindInt("StructParent", -1);
    Obj* element = tree && key >= 0 ? SDF::NumberTree(tree).GetValue(key) : nullptr;
    return element && element->HasDict() ? element : nullptr;
}

void EraseOwnTexts(Obj& struct_element) {
    EraseReplacementText(struct_element);
    for (const char* key : {"T", "AF"})  // a heading's title repeats it, and so does a formula's source
        if (struct_element.HasKey(key))
            struct_element.Erase(key);
    EraseAttributeTexts(struct_element, "A");
}

void EraseStructTexts(Obj* struct_element, bool is_sure) {
    std::set<std::string> classes;
    for (Obj* element : Ancestry(struct_element, "P")) {
        if (!is_sure && element != struct_element) {
            EraseReplacementText(*element);
            continue;
        }
        EraseOwnTexts(*element);
        Obj* const names = element->FindObj("C");
        for (const Obj* name : OneOrMany(names))
            if (name->IsName())
                classes.insert(name->GetName());
        if (Obj* const attributes = element->FindDict("ClassMap"))  // the root has it
            for (const std::string& name : classes)
                EraseAttributeTexts(*attributes, name);
    }
}

void RemoveAnnots(SDF::SDFDoc& doc, Page page, const AreaFinder& areas) {
    Obj* annots = page.GetAnnots();
    std::set<std::pair<UString, UString>> gone_texts;
    for (size_t i = annots ? annots->Size() : 0; i-- > 0;) {
        if (i >= annots->Size())  // a pop-up has gone with its annotation
            continue;
        Obj* entry = annots->GetAt(i);
        if (entry->IsDict() && entry->Size() > 0 && IsUntouched(page, entry, areas))
            continue;
        const SDF::ObjPtr annot = annots->TakeAt(i);
        if (!annot->IsDict())
            continue;
        gone_texts.insert(GetTexts(*annot));
        EraseStructTexts(FindStructElement(doc, *annot));
        Struct::EraseReferenceTo(doc, *annot);
        if (Obj* popup = annot->FindDict("Popup"); popup && popup->IsIndirect()) {
            EraseAllEntries(*popup);
            EraseElement(*annots, popup);
        }
        // Replies and others may still refer to it.
        if (annot->FindName("Subtype") == "Widget") {
            RemoveWidget(doc, annot.get());
            continue;
        }
        if (Obj* owner = annot->FindDict("Parent"); owner && owner->HasKey("Popup"))  // a comment that stays
            owner->Erase("Popup");
        EraseAllEntries(*annot);
    }
    // A link has an annotation on each of its lines, and some programs write the whole text into all of them.
    for (Obj* annot : ElementsOf(annots))
        if (annot->IsDict() && annot->FindName("Subtype") == "Link" && gone_texts.contains(GetTexts(*annot)))
            annot->Erase("Contents");
}

void ErasePrivateData(Page page) {
    for (const char* key : {"Thumb", "PieceInfo", "Metadata"})
        if (page.GetSDFObj()->HasKey(key))
            page.GetSDFObj()->Erase(key);
}

void EraseCopiesOfText(SDF::SDFDoc& doc) {
    if (Obj* form = doc.GetRoot()->FindDict("AcroForm"))
        form->Erase("XFA");
    doc.GetRoot()->Erase("PieceInfo");
}

LeftoverCollector::LeftoverCollector(SDF::SDFDoc& doc) : m_doc(doc) {
    const std::vector<SDF::Indirect*> unused = ListUnused(doc);
    m_unused_before.insert(unused.begin(), unused.end());
}

void LeftoverCollector::Free() {
    for (SDF::Indirect* record : ListUnused(m_doc))
        if (!m_unused_before.contains(record))
            m_doc.GetImpl().RetireObj(record);
}

}  // namespace vnx::PDF::Redact
