#include "PDF/Page.h"

#include "Common/Exception.h"
#include "PDF/ModelHooks.h"
#include "PDF/PDFDoc.h"
#include "PDF/Pages/PageTree.h"
#include "PDF/Pages/PageTreeCache.h"
#include "PDF/Utility/Ancestry.h"
#include "PDF/Utility/Entries.h"
#include "PDF/Utility/GivenRect.h"

namespace vnx::PDF {

using Common::Matrix2D;
using SDF::Obj;

namespace {

/// Nothing for a box that is missing, or doesn't begin with four numbers.
std::optional<Rect> FindBox(const Page& page, Page::Box type) {
    Obj* array = page.FindInheritedAttribute(GetBoxName(type));
    return StartsWithNumbers(array, 4) ? std::optional(Rect(array)) : std::nullopt;
}

bool IsFlat(const Rect& box) { return box.Width() == 0 || box.Height() == 0; }

Rect GetLetterBox() { return Rect(0, 0, 612, 792); }

Rect CutToMedia(Rect box, const Rect& media) {
    box.IntersectRect(box.Normalized(), media.Normalized());
    return box;
}

bool IsSideways(Page::Rotate rotation) { return rotation == Page::e_90 || rotation == Page::e_270; }

int QuarterTurns(Page::Rotate rotation) { return std::min<unsigned>(rotation, Page::e_270); }

/// Takes the annotation off the page. Returns its popup, unless another annotation of the page has the same.
Obj* DetachAnnot(Obj* annots, Obj* annot) {
    Obj* popup = annot->FindDict("Popup");
    std::optional<size_t> position;
    for (size_t i = 0; i < annots->Size(); ++i) {
        Obj* element = annots->GetAt(i);
        if (IsSameObj(element, annot))
            position = i;
        else if (element->FindDict("Popup") == popup)
            popup = nullptr;
    }
    if (popup && !popup->IsIndirect())
        popup = nullptr;  // part of the annotation, so not among those of the page
    if (position) {
        if (annot->IsDict())
            annot->Erase("P");
        annots->EraseAt(*position);
    }
    return popup;
}

void CheckIsPage(const Page& page) { VNX_CHECK(page.IsValid(), "The page does not exist"); }

}  // namespace

bool Page::IsValid() const { return IsDict(mp_leaf_node) && PageTree::IsPageNode(mp_leaf_node); }

int Page::GetIndex() const {
    SDF::SDFDoc* doc = mp_leaf_node ? mp_leaf_node->GetDoc() : nullptr;
    if (!doc)
        return 0;
    Obj* root = IMPL_VNX_PDFDocGetPages(*doc);
    return IsSameObj(root, mp_leaf_node) ? 1 : PageTreeCache::Of(root).GetPageNumber(root, mp_leaf_node);
}

Obj* Page::FindInheritedAttribute(SDF::DictKey attrib) const { return FindInherited(mp_leaf_node, attrib); }

Rect Page::GetMediaBox() const { return FindBox(*this, e_media).value_or(GetLetterBox()); }

Rect Page::GetBox(Box type) const {
    const Rect stored = GetMediaBox();
    const Rect media = IsFlat(stored) ? GetLetterBox() : stored;
    if (type == e_media)
        return media;
    if (type != e_crop) {
        const std::optional<Rect> box = FindBox(*this, type);
        return box ? CutToMedia(*box, media) : GetCropBox();
    }

    const std::optional<Rect> crop = FindBox(*this, e_crop);
    if (!crop)
        return media;
    if (const Rect visible = CutToMedia(*crop, media); !IsFlat(visible))
        return visible;
    return IsFlat(*crop) ? media : *crop;
}

void Page::SetBox(Box type, const Rect& box) {
    CheckIsPage(*this);
    PutGivenRect(*mp_leaf_node, GetBoxName(type), box);
}

Page::Rotate Page::GetRotation() const {
    const Obj* rotate = FindInheritedAttribute("Rotate");
    const int degrees = rotate && rotate->IsNumber() ? (rotate->GetInt() % 360 + 360) % 360 : 0;
    return degrees % 90 == 0 ? static_cast<Rotate>(degrees / 90) : e_0;
}

void Page::SetRotation(Rotate angle) {
    CheckIsPage(*this);
    mp_leaf_node->PutNumber("Rotate", 90 * QuarterTurns(angle));
}

double Page::GetPageWidth(Box region) const {
    const Rect box = GetBox(region);
    return IsSideways(GetRotation()) ? box.Height() : box.Width();
}

double Page::GetPageHeight(Box region) const {
    const Rect box = GetBox(region);
    return IsSideways(GetRotation()) ? box.Width() : box.Height();
}

Matrix2D Page::GetDefaultMatrix(bool flip, Box region, Rotate rot) const {
    return GetDefaultMatrixForBox(GetBox(region), flip, rot);
}

Matrix2D Page::GetDefaultMatrixForBox(const Rect& box, bool flip, Rotate rot) const {
    const auto [x1, y1, x2, y2] = box.Normalized();
    switch (CombinePageRotations(GetRotation(), static_cast<unsigned>(rot) <= e_270 ? rot : e_0)) {
        case e_0:
            return flip ? Matrix2D(1, 0, 0, -1, -x1, y2) : Matrix2D(1, 0, 0, 1, -x1, -y1);
        case e_90:
            return flip ? Matrix2D(0, 1, 1, 0, -y1, -x1) : Matrix2D(0, -1, 1, 0, -y1, x2);
        case e_180:
            return flip ? Matrix2D(-1, 0, 0, 1, x2, -y1) : Matrix2D(-1, 0, 0, -1, x2, y2);
        default:
            return flip ? Matrix2D(0, -1, -1, 0, y2, x2) : Matrix2D(0, 1, -1, 0, y2, -x1);
    }
}

Obj* Page::GetContents() const { return FindEntry(mp_leaf_node, "Contents"); }

Obj* Page::GetResourceDict() const {
    Obj* resources = FindInheritedAttribute("Resources");
    VNX_CHECK(resources, "Page resources not found.");
    return resources;
}

Obj* Page::GetThumb() const {
    Obj* thumb = FindEntry(mp_leaf_node, "Thumb");
    return !thumb && IsValid() && ModelHooks::find_downloaded_thumb ? ModelHooks::find_downloaded_thumb(*this) : thumb;
}

bool Page::HasTransition() const { return FindEntry(mp_leaf_node, "Trans") != nullptr; }

double Page::GetUserUnitSize() const { return IsValid() ? mp_leaf_node->FindNumber("UserUnit", 1) : 1; }

void Page::SetUserUnitSize(double unit_size) {
    CheckIsPage(*this);
    mp_leaf_node->PutNumber("UserUnit", unit_size);
}

Obj* Page::GetAnnots() const { return FindEntry(mp_leaf_node, "Annots", Obj::e_array); }

size_t Page::GetNumAnnots() const { return ElementsOf(GetAnnots()).size(); }

Obj* Page::GetAnnot(size_t index) const { return index < GetNumAnnots() ? GetAnnots()->GetAt(index) : nullptr; }

void Page::AnnotInsert(size_t pos, Obj* annot) {
    CheckExists(mp_leaf_node);
    CheckIsPage(*this);
    CheckExists(annot);
    VNX_CHECK(IsDict(annot), "Operation on invalid object");
    Obj* annots = GetAnnots();
    if (!annots)
        annots = mp_leaf_node->Put("Annots", mp_leaf_node->GetDoc()->CreateIndirectArray());
    annots->Insert(pos, SDF::Identity(annot))->Put("P", SDF::Identity(mp_leaf_node));
}

void Page::AnnotRemove(Obj* annot) {
    Obj* annots = GetAnnots();
    if (!annot || !annots)
        return;
    Obj* popup = DetachAnnot(annots, annot);
    if (popup && !popup->FindObj("Popup"))
        DetachAnnot(annots, popup);
}

void Page::AnnotRemove(int pos) {
    if (Obj* annots = GetAnnots(); annots && pos >= 0)
        annots->EraseAt(pos);
}

void Page::FlattenField(const Field& field) { field.Flatten(*this); }

const char* GetBoxName(Page::Box type) {
    constexpr const char* names[] = {"MediaBox", "CropBox", "BleedBox", "TrimBox", "ArtBox"};
    return names[std::min<unsigned>(type, Page::e_art)];
}

Page::Rotate CombinePageRotations(Page::Rotate a, Page::Rotate b) {
    return static_cast<Page::Rotate>((QuarterTurns(a) + QuarterTurns(b)) % 4);
}

Page::Rotate RotatePage(Page page, Page::Rotate delta) {
    page.SetRotation(CombinePageRotations(page.GetRotation(), delta));
    return page.GetRotation();
}

}  // namespace vnx::PDF
