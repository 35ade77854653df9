#include "SDF/SharedResourceMap.h"

#include <algorithm>

#include "SDF/Obj.h"

namespace vnx::SDF {
namespace {

/// Enough for the fonts of a book, beside its colour spaces and shadings.
constexpr size_t e_entries_before_eviction = 128;

}  // namespace

ResourceHandle SharedResourceMap::Find(const Obj& obj, const std::type_info& family) {
    const std::lock_guard lock(m_mutex);
    Entry* entry = FindEntry(obj.Resolve(false), family);
    if (!entry)
        return {};
    entry->idle_counter = 1;
    return entry->anchor;
}

ResourceHandle SharedResourceMap::FindOrInsert(const Obj& obj, const std::type_info& family, ResourceHandle resource) {
    Obj* direct = obj.Resolve();
    std::vector<ResourceHandle> released;  // goes after the lock: a resource's destructor may come back here
    const std::lock_guard lock(m_mutex);
    if (const Entry* entry = FindEntry(direct, family))
        return entry->anchor;

    for (ResourceHandle& handle : m_forgotten)
        if (IsIdle(handle))
            released.push_back(std::move(handle));
    std::erase_if(m_forgotten, [](const ResourceHandle& handle) { return !handle.mp_block; });
    if (m_entries.size() > e_entries_before_eviction)
        EvictOne(released);

    m_entries.emplace(direct, Entry{&family, resource});
    direct->m_has_resource = true;
    return resource;
}

void SharedResourceMap::Forget(const Obj& direct) {
    const std::lock_guard lock(m_mutex);
    const auto [first, last] = m_entries.equal_range(direct.Resolve(false));
    for (auto entry = first; entry != last; ++entry)
        m_forgotten.push_back(std::move(entry->second.anchor));
    m_entries.erase(first, last);
}

void SharedResourceMap::ForgetAll() {
    const std::lock_guard lock(m_mutex);
    for (auto& [direct, entry] : m_entries)
        m_forgotten.push_back(std::move(entry.anchor));
    m_entries.clear();
}

void SharedResourceMap::Clear() {
    ForgetAll();
    std::unique_lock lock(m_mutex);
    const std::vector<ResourceHandle> handles = std::exchange(m_forgotten, {});
    lock.unlock();
    for (const ResourceHandle& handle : handles)
        if (handle.IsCounted())
            handle.mp_block->resource.reset();
}

size_t SharedResourceMap::Size() const {
    const std::lock_guard lock(m_mutex);
    return m_entries.size();
}

bool SharedResourceMap::IsIdle(const ResourceHandle& anchor) { return anchor.mp_block->count.load() == 1; }

SharedResourceMap::Entry* SharedResourceMap::FindEntry(const Obj* direct, const std::type_info& family) {
    for (auto entry = m_entries.lower_bound(direct); entry != m_entries.end() && entry->first == direct; ++entry)
        if (*entry->second.family == family)
            return &entry->second;
    return nullptr;
}

void SharedResourceMap::EvictOne(std::vector<ResourceHandle>& released) {
    auto oldest = m_entries.end();
    for (auto entry = m_entries.begin(); entry != m_entries.end(); ++entry) {
        if (!IsIdle(entry->second.anchor))
            continue;
        --entry->second.idle_counter;
        if (oldest == m_entries.end() || entry->second.idle_counter < oldest->second.idle_counter)
            oldest = entry;
    }
    if (oldest != m_entries.end()) {
        released.push_back(std::move(oldest->second.anchor));
        m_entries.erase(oldest);
    }
}

}  // namespace vnx::SDF
