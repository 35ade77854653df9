#include "SDF/CacheIdentifier.h"

#include "SDF/CacheInvalidator.h"
#include "SDF/DocImpl.h"
#include "SDF/ObjGraph.h"

namespace vnx::SDF {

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
    if (m_dependencies.empty() && mp_page) {
        std::set<const Obj*> excluded;
        const std::vector<Indirect*> reached = CollectReachable(*mp_page, [&](const Indirect& record) {
            ExcludeFromDependencies(record, excluded);
            return &record == mp_page || !excluded.contains(&record);
        });
        m_dependencies.insert(reached.begin(), reached.end());
    }
    return m_dependencies;
}

bool CacheIdentifier::IsIgnoredChange(const Obj& record, const Obj* child) const {
    if (!child || !record.IsDict() || record.FindName("Type") != "Page")
        return false;
    for (const auto [key, value] : record.Entries())
        if (value == child && IsIgnoredEntry(key->GetNameView()))
            return true;
    return false;
}

void CacheIdentifier::ExcludeFromDependencies(const Obj& obj, std::set<const Obj*>& excluded) const {
    const std::string_view type = obj.FindName("Type");
    if (type != "Page" && type != "Pages")
        return;
    excluded.insert(&obj);
    for (const auto [key, value] : obj.Entries()) {
        if (!IsIgnoredEntry(key->GetNameView()))
            continue;
        excluded.insert(value);
        if (value->IsArray())
            excluded.insert(value->Elements().begin(), value->Elements().end());
    }
}

}  // namespace vnx::SDF
