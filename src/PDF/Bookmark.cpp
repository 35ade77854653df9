#include "PDF/Bookmark.h"

#include "Common/Exception.h"
#include "PDF/PDFDoc.h"
#include "PDF/Utility/Ancestry.h"
#include "PDF/Utility/Entries.h"
#include "PDF/Utility/OutlineCycleGuard.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

/// So many more items show below this one when it is open. The count of a closed item is negative, and what it hides is
/// counted nowhere above it. Wrong counts of other writers never open or close an item.
void UpdateBookmarkCount(Obj* item, double delta) {
    for (Obj* node : Ancestry(item)) {
        if (!node->FindObj("Count"))
            break;
        const int count = node->FindInt("Count");
        const double shown = std::max(std::abs(static_cast<double>(count)) + delta, 1.0);
        node->PutNumber("Count", count >= 0 ? shown : -shown);
        if (count < 0)
            break;
    }
}

/// The item itself, and what shows below it.
double CountShown(const Obj& item) { return 1.0 + std::max(item.FindInt("Count"), 0); }

/// Makes `second` follow `first` among the children of `parent`. Null stands for the end of the list on that side.
void Join(Obj* parent, Obj* first, Obj* second) {
    PutOrErase(first ? first : parent, first ? "Next" : "First", second);
    PutOrErase(second ? second : parent, second ? "Prev" : "Last", first);
}

/// The child of `parent` that `item` follows, or with null its last child. Readers need only the links that lead
/// forward, so some writers omit the others or get them wrong; to trust those would cut items off the outline.
Obj* FindChildBefore(const Obj* parent, const Obj* item) {
    Obj* stated = item ? item->FindDict("Prev") : parent->FindDict("Last");
    if (stated && IsSameObj(stated->FindDict("Next"), item) && IsSameObj(stated->FindDict("Parent"), parent))
        return stated;
    Obj* before = nullptr;
    for (Obj* child : Ancestry(parent->FindDict("First"), "Next")) {
        if (IsSameObj(child, item))
            return before;
        before = child;
    }
    return item ? stated : before;
}

Obj* GetLinkedParent(const Obj& item) {
    Obj* parent = item.FindObj("Parent");
    VNX_CHECK(parent,
              "The bookmark isn't below another one. Add it to the outline first, with AddRootBookmark or AddChild.");
    return parent;
}

void CheckUnlinked(const Obj& item) { VNX_CHECK(!item.FindObj("Parent"), "Bookmark is linked to the bookmark tree"); }

void LinkBetween(Obj* parent, Obj* prev, Obj* item, Obj* next) {
    CheckUnlinked(*item);
    item->Put("Parent", parent);
    if (!prev && !next)
        parent->PutNumber("Count", 0);
    Join(parent, prev, item);
    Join(parent, item, next);
    UpdateBookmarkCount(parent, CountShown(*item));
}

}  // namespace

Bookmark Bookmark::Create(PDFDoc& doc, const UString& title) { return Create(doc.GetSDFDoc(), title); }

Bookmark Bookmark::Create(SDF::SDFDoc& doc, const UString& title) {
    Bookmark bookmark(doc.CreateIndirectDict());
    bookmark.SetTitle(title);
    return bookmark;
}

bool Bookmark::IsValid() const { return IsDict(mp_obj); }

Obj* Bookmark::GetItem() const {
    VNX_CHECK(mp_obj, "Invalid Bookmark");
    return mp_obj;
}

Obj* Bookmark::GetLinkableItem() const {
    CheckExists(mp_obj);
    VNX_CHECK(mp_obj && mp_obj->IsIndirect(), "Invalid Bookmark");
    return mp_obj;
}

// Navigation

bool Bookmark::HasChildren() const { return GetFirstChild().IsValid(); }

Bookmark Bookmark::GetNext() const {
    return Bookmark(OutlineCycleGuard::IsNextCut(GetItem()) ? nullptr : mp_obj->FindDict("Next"));
}

Bookmark Bookmark::GetFirstChild() const {
    return Bookmark(OutlineCycleGuard::AreChildrenCut(GetItem()) ? nullptr : mp_obj->FindDict("First"));
}

Bookmark Bookmark::GetPrev() const { return Bookmark(GetItem()->FindDict("Prev")); }
Bookmark Bookmark::GetLastChild() const { return Bookmark(GetItem()->FindDict("Last")); }
Bookmark Bookmark::GetParent() const { return Bookmark(GetLinkedParent(*GetItem())); }

int Bookmark::GetIndent() const {
    int indent = 0;
    for (const Obj* node : Ancestry(GetItem()))
        indent += node != mp_obj;
    return indent;
}

Bookmark Bookmark::Find(const UString& title) const {
    std::unordered_set<const Obj*> seen;
    for (std::vector<Bookmark> pending{*this}; !pending.empty();) {
        const Bookmark item = pending.back();
        pending.pop_back();
        if (!item.IsValid() || !seen.insert(item.mp_obj).second)
            continue;
        if (item.GetTitle() == title)
            return item;
        pending.push_back(item.GetNext());
        pending.push_back(item.GetFirstChild());
    }
    return Bookmark();
}

// Linking

void Bookmark::AddChild(const Bookmark& bookmark) {
    Obj* parent = GetLinkableItem();
    LinkBetween(parent, FindChildBefore(parent, nullptr), bookmark.GetLinkableItem(), nullptr);
}

void Bookmark::AddNext(const Bookmark& bookmark) {
    LinkBetween(GetLinkedParent(*GetLinkableItem()), mp_obj, bookmark.GetLinkableItem(), GetNext().mp_obj);
}

void Bookmark::AddPrev(const Bookmark& bookmark) {
    Obj* parent = GetLinkedParent(*GetLinkableItem());
    LinkBetween(parent, FindChildBefore(parent, mp_obj), bookmark.GetLinkableItem(), mp_obj);
}

Bookmark Bookmark::AddChild(const UString& title) { return CreateAndAdd(title, &Bookmark::AddChild); }
Bookmark Bookmark::AddNext(const UString& title) { return CreateAndAdd(title, &Bookmark::AddNext); }
Bookmark Bookmark::AddPrev(const UString& title) { return CreateAndAdd(title, &Bookmark::AddPrev); }

Bookmark Bookmark::CreateAndAdd(const UString& title, void (Bookmark::*add)(const Bookmark&)) {
    const Bookmark bookmark = Create(*GetLinkableItem()->GetDoc(), title);
    (this->*add)(bookmark);
    return bookmark;
}

void Bookmark::Unlink() {
    Obj* parent = GetLinkedParent(*GetLinkableItem());
    Obj* prev = FindChildBefore(parent, mp_obj);
    Obj* next = GetNext().mp_obj;
    Join(parent, prev, next);
    UpdateBookmarkCount(parent, -CountShown(*mp_obj));
    if (!prev && !next)
        parent->Erase("Count");
    for (const char* link : {"Prev", "Next", "Parent"})
        mp_obj->Erase(link);
}

// Properties

bool Bookmark::IsOpen() const { return GetOpenCount() > 0; }
int Bookmark::GetOpenCount() const { return GetItem()->FindInt("Count"); }

void Bookmark::SetOpen(bool is_open) {
    const double count = GetOpenCount();
    const Bookmark parent = GetParent();
    if (is_open ? count >= 0 : count <= 0)
        return;
    mp_obj->PutNumber("Count", -count);
    UpdateBookmarkCount(parent.mp_obj, -count);
}

UString Bookmark::GetTitle() const { return TextOf(GetTitleObj()); }
Obj* Bookmark::GetTitleObj() const { return GetItem()->FindObj("Title"); }
void Bookmark::SetTitle(const UString& title) { GetItem()->PutText("Title", title); }

Action Bookmark::GetAction() const {
    Obj* dest = GetItem()->FindObj("Dest");
    return Action(dest ? dest : mp_obj->FindObj("A"));
}

void Bookmark::SetAction(const Action& action) {
    CheckExists(action.GetSDFObj());
    if (!action.IsValid())
        return RemoveAction();
    const bool is_dest = !action.GetSDFObj()->IsDict();
    GetItem()->Put(is_dest ? "Dest" : "A", action.GetSDFObj());
    GetItem()->Erase(is_dest ? "A" : "Dest");
}

void Bookmark::RemoveAction() {
    GetItem()->Erase("A");
    GetItem()->Erase("Dest");
}

int Bookmark::GetFlags() const { return GetItem()->FindInt("F"); }
void Bookmark::SetFlags(int flags) { GetItem()->PutNumber("F", flags); }

void Bookmark::GetColor(double& r, double& g, double& b) const {
    const Obj* color = GetItem()->FindArray("C");
    const auto component = [color](size_t index) { return color ? color->GetAt(index)->GetNumber() : 0; };
    r = component(0);
    g = component(1);
    b = component(2);
}

void Bookmark::SetColor(double r, double g, double b) {
    Obj* color = GetItem()->PutArray("C");
    for (const double component : {r, g, b})
        color->PushBackNumber(component);
}

// The top of the outline

Bookmark GetFirstBookmark(SDF::SDFDoc& doc) {
    Obj* first = FindEntry(doc.GetRoot()->FindDict("Outlines"), "First", Obj::e_dict);
    if (first)
        OutlineCycleGuard::Run(first);
    return Bookmark(first);
}

void AppendTopLevelBookmark(SDF::SDFDoc& doc, const Bookmark& bookmark) {
    Obj* item = bookmark.GetSDFObj();
    CheckExists(item);
    VNX_CHECK(bookmark.IsValid() && item->IsIndirect() && item->GetDoc() == &doc, "Invalid Bookmark");
    CheckUnlinked(*item);

    Obj* const outlines = doc.GetRoot()->FindDict("Outlines")
                              ? doc.GetImpl().MakeIndirect(*doc.GetRoot(), "Outlines")
                              : doc.GetRoot()->Put("Outlines", doc.CreateIndirectDict());

    Obj* last = FindChildBefore(outlines, nullptr);
    if (!last)
        outlines->PutNumber("Count", 0);
    Join(outlines, last, item);
    Join(outlines, item, nullptr);
    item->Put("Parent", outlines);
    UpdateBookmarkCount(outlines, CountShown(*item));
}

Bookmark PDFDoc::GetFirstBookmark() const { return PDF::GetFirstBookmark(GetSDFDoc()); }
void PDFDoc::AddRootBookmark(const Bookmark& root_bookmark) { AppendTopLevelBookmark(GetSDFDoc(), root_bookmark); }

}  // namespace vnx::PDF
