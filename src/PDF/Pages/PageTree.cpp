#include "PDF/Pages/PageTree.h"

#include "Common/Limits.h"
#include "PDF/Utility/Ancestry.h"
#include "PDF/Utility/Entries.h"
#include "SDF/DocImpl.h"
#include "SDF/SDFDoc.h"
#include "SDF/Save/PageLeaves.h"
#include "SDF/StandIns.h"

namespace vnx::PDF::PageTree {

using SDF::Obj;

namespace {

int ReadCount(Obj* node, int fallback) {
    Obj* count = Watched(Watched(node)->FindObj("Count", Obj::e_number));
    return count ? std::clamp(count->GetInt(), 0, Common::Limits::e_max_pages) : fallback;
}

}  // namespace

bool IsPageNode(const Obj* node) { return SDF::PageLeaves::IsPage(*node); }

std::span<Obj* const> GetKids(Obj* node) { return ElementsOf(Watched(Watched(node)->FindArray("Kids"))); }

Obj* GetKid(Obj* node, size_t index) {
    Obj* kid = node->GetValue("Kids")->GetAt(index);
    return kid->IsDict() ? kid : SDF::GetPlaceholderPage(node->GetDoc()->GetImpl(), *kid);
}

int CountPages(Obj* kid) {
    if (IsPageNode(kid))
        return 1;
    return GetKids(kid).empty() ? 0 : ReadCount(kid, 0);
}

int GetPageCount(Obj* root) { return ReadCount(root, 1); }

void MakeSelfContained(Obj* page) {
    for (const char* key : e_inheritable_keys)
        if (Obj* value = page->FindObj(key) ? nullptr : FindInherited(page, key))
            page->Put(key, value);
}

}  // namespace vnx::PDF::PageTree
