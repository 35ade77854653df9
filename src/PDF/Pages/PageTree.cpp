#include "PDF/Pages/PageTree.h"

#include "Common/Limits.h"
#include "PDF/Pages/PageTreeCache.h"
#include "PDF/Utility/Ancestry.h"
#include "PDF/Utility/Entries.h"
#include "SDF/DocImpl.h"
#include "SDF/SDFDoc.h"
#include "SDF/Save/PageLeaves.h"
#include "SDF/StandIns.h"

namespace vnx::PDF::PageTree {

using SDF::Obj;

bool IsPageNode(const Obj* node) { return SDF::PageLeaves::IsPage(*node); }

std::span<Obj* const> GetKids(Obj* node) { return ElementsOf(node->FindArray("Kids")); }

Obj* GetKid(Obj* node, size_t index) {
    Obj* kid = node->GetValue("Kids")->GetAt(index);
    return kid->IsDict() ? kid : SDF::GetPlaceholderPage(node->GetDoc()->GetImpl(), *kid);
}

int GetOwnCount(Obj* node, int fallback) {
    const Obj* count = node->FindObj("Count", Obj::e_number);
    return count ? std::clamp(count->GetInt(), 0, Common::Limits::e_max_pages) : fallback;
}

int GetPageCount(Obj* root) {
    if (root->FindArray("Kids"))
        return PageTreeCache::Of(root).GetPageCount(root);
    return GetOwnCount(root, 1);  // it is the page, or has lost its kids
}

Obj* FindFirstPage(Obj* node) {
    for (int depth = 0; depth < Common::Limits::e_max_page_tree_depth && node->IsDict(); ++depth) {
        if (IsPageNode(node))
            return node;
        const auto kids = GetKids(node);
        if (kids.empty())
            break;
        node = kids.front();
    }
    return nullptr;
}

void MakeSelfContained(Obj* page) {
    for (const char* key : e_inheritable_keys)
        if (Obj* value = page->FindObj(key) ? nullptr : FindInherited(page, key))
            page->Put(key, value);
}

}  // namespace vnx::PDF::PageTree
