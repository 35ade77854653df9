#include "PDF/Struct/SElement.h"

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Common/RequireText.h"
#include "PDF/Struct/ContentItem.h"
#include "PDF/Struct/Kids.h"
#include "PDF/Struct/STree.h"
#include "PDF/Utility/Entries.h"
#include "SDF/NumberTree.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF::Struct {

using SDF::Obj;

namespace {

/// The array that names, for each MCID of the page, the element it belongs to.
Obj* GetParentsOfPage(SDF::SDFDoc& doc, Obj* tree_root, Obj* page) {
    SDF::NumberTree parent_tree(tree_root->FindOrPutDict("ParentTree"));
    if (parent_tree.GetSDFObj()->Size() == 0)
        parent_tree.GetSDFObj()->PutArray("Nums");

    if (!page->FindObj("StructParents", Obj::e_number)) {
        int key = std::clamp(tree_root->FindInt("ParentTreeNextKey"), 0, INT32_MAX / 2);
        while (parent_tree.GetValue(key))  // the next key is optional, and sometimes wrong
            ++key;
        page->PutNumber("StructParents", key);
        tree_root->PutNumber("ParentTreeNextKey", key + 1);
    }

    const int key = page->FindInt("StructParents");
    Obj* parents = parent_tree.GetValue(key);
    if (!parents || !parents->IsArray()) {
        parents = doc.CreateIndirectArray();
        parent_tree.Put(key, parents);
    }
    return parents;
}

/// Whether one of the element's items relies on it for its page, and that is another than `page`.
bool HasItemsOnOtherPage(Obj* element, const Obj* page) {
    if (IsSameObj(element->FindObj("Pg"), page))
        return false;
    return std::ranges::any_of(FindElements(element, "K"), [&](Obj* kid) {
        const ContentItem item(kid, element);
        return item.GetType() != ContentItem::e_Unknown && !FindEntry(kid, "Pg") && item.GetPage() &&
               !IsSameObj(item.GetPage(), page);
    });
}

}  // namespace

/// From one element to the next.
struct SElement::Step {
    const Obj* from;
    std::shared_ptr<const Step> before;  ///< In the same direction.
    bool is_up;
    int count;  ///< With those before.
};

/// Not valid where the way has come by already.
SElement SElement::Go(Obj* next, bool is_up) const {
    if (!IsDict(next))
        return SElement(next);
    const auto before = mp_last_step && mp_last_step->is_up == is_up ? mp_last_step : nullptr;
    const int count = before ? before->count + 1 : 1;
    const auto step = std::make_shared<const Step>(SDF::Identity(mp_dict), before, is_up, count);
    const Obj* const identity = SDF::Identity(next);
    for (const Step* past = step.get(); past; past = past->before.get())
        if (past->from == identity)
            return SElement();
    return count < Common::Limits::e_max_nesting ? SElement(next, step) : SElement();
}

SElement SElement::Create(SDF::SDFDoc& doc, const char* struct_type) {
    Obj* dict = doc.CreateIndirectDict();
    dict->PutName("S", Common::RequireText(struct_type));
    return SElement(dict);
}

bool SElement::IsValid() const {
    const Obj* type = FindEntry(mp_dict, "Type");
    return IsDict(mp_dict) && (!type || type->IsName("StructElem"));
}

const char* SElement::GetType() const {
    const Obj* type = FindEntry(mp_dict, "S");
    return type ? type->GetName() : nullptr;
}

Obj* SElement::GetID() const { return FindEntry(mp_dict, "ID"); }
SElement SElement::GetParent() const { return Go(FindEntry(mp_dict, "P"), true); }

STree SElement::GetStructTreeRoot() const {
    const SDF::SDFDoc* doc = mp_dict ? mp_dict->GetDoc() : nullptr;
    return STree(doc ? doc->GetRoot()->FindObj("StructTreeRoot") : nullptr);
}

bool SElement::HasTitle() const { return FindEntry(mp_dict, "T"); }
UString SElement::GetTitle() const { return FindText(mp_dict, "T"); }
bool SElement::HasActualText() const { return FindEntry(mp_dict, "ActualText"); }
UString SElement::GetActualText() const { return FindText(mp_dict, "ActualText"); }
bool SElement::HasAlt() const { return FindEntry(mp_dict, "Alt"); }
UString SElement::GetAlt() const { return FindText(mp_dict, "Alt"); }

int SElement::GetNumKids() const { return Kids::Count(mp_dict); }

bool SElement::IsContentItem(int index) const {
    return ContentItem(Kids::At(mp_dict, index), mp_dict).GetType() != ContentItem::e_Unknown;
}

ContentItem SElement::GetAsContentItem(int index) const {
    Obj* kid = Kids::At(mp_dict, index);
    VNX_CHECK(kid, "Failed to get the content item");
    return {kid, mp_dict};
}

SElement SElement::GetAsStructElem(int index) const { return Go(Kids::At(mp_dict, index), false); }

void SElement::Insert(const SElement& kid, int insert_before) {
    Kids::InsertElement(mp_dict, kid.mp_dict, insert_before);
}

int SElement::CreateContentItem(SDF::SDFDoc& doc, Obj* page, int insert_before) {
    VNX_CHECK(IsDict(mp_dict) && IsDict(page), "Operation on invalid object");
    Obj* tree_root = doc.GetRoot()->FindDict("StructTreeRoot");
    VNX_CHECK(tree_root, "The document has no structure tree");
    page = SDF::Identity(page);

    Obj* parents = GetParentsOfPage(doc, tree_root, page);
    const int mcid = static_cast<int>(parents->Size());
    parents->PushBack(SDF::Identity(mp_dict));

    Obj* kids = Kids::MakeArray(mp_dict);
    const size_t position = std::max(insert_before, 0);
    if (HasItemsOnOtherPage(mp_dict, page)) {
        Obj* reference = kids->InsertDict(position);
        reference->PutName("Type", "MCR");
        reference->Put("Pg", page);
        reference->PutNumber("MCID", mcid);
    } else {
        mp_dict->Put("Pg", page);
        kids->InsertNumber(position, mcid);
    }
    return mcid;
}

}  // namespace vnx::PDF::Struct
