#include "SDF/CacheIdentifier.h"

#include "SDF/CacheInvalidator.h"
#include "SDF/DocImpl.h"
#include "SDF/ObjGraph.h"

namespace vnx::SDF {

bool IsPageTreeNode(const Obj& obj) {
    const std::string_view type = obj.FindName("Type");
    return type == "Page" || type == "Pages";
}

CacheIdentifier::CacheIdentifier(Obj* page) : mp_page(page ? page->GetIndirect() : nullptr) {
    VNX_CHECK(mp_page, "Operation on invalid object");
    mp_page->GetDocImpl().GetCacheInvalidator().Register(*this);
}

CacheIdentifier::~CacheIdentifier() {
    if (mp_page)
        mp_page->GetDocImpl().GetCacheInvalidator().Unregister(*this);
}

Obj* CacheIdentifier::GetPage() const { return mp_page; }

bool CacheIdentifier::IsInvalid() { return !mp_page || mp_page->GetDocImpl().GetCacheInvalidator().IsInvalid(*this); }

const std::set<const Obj*>& CacheIdentifier::GetDependencies() {
    if (!m_dependencies.empty() || !mp_page)
        return m_dependencies;

    std::set<const Obj*> found;
    const auto enter = [&found](const Indirect& record) {
        return !IsPageTreeNode(record) && found.insert(&record).second;
    };
    std::set<const Obj*> nodes;
    for (const Obj* node = mp_page; node && node->IsDict() && nodes.insert(node).second;
         node = node->FindObj("Parent")) {
        for (const auto [key, value] : node->Entries())
            if (!key->IsName("Parent") && !IsIgnoredEntry(key->GetNameView()))
                CollectReachable(*value, enter);
    }
    found.merge(nodes);
    found.insert(mp_page);
    return m_dependencies = std::move(found);
}

}  // namespace vnx::SDF
