#include "SDF/SharedResourceMap.h"

#include <algorithm>
#include <tuple>

#include "Common/LockBriefly.h"
#include "Common/ThreadIndex.h"
#include "SDF/Obj.h"

namespace vnx::SDF {
namespace {

/// Enough for the fonts of a book.
constexpr size_t e_entries_before_eviction = 128;

}  // namespace

SharedResourceMap::Entry::~Entry() {
    for (const ResourceHandle& anchor : m_anchors)
        if (anchor.mp_block)
            std::ignore = anchor.mp_block->resource.release();
}

ResourceHandle SharedResourceMap::Entry::Lend() {
    ResourceHandle& anchor = m_anchors[Common::GetThreadIndex() % m_anchors.size()];
    if (!anchor.mp_block) {
        anchor.mp_block = new ResourceHandle::Block;
        anchor.mp_block->resource.reset(mp_resource.get());  // the destructor takes it back
    }
    idle_counter = 1;
    return anchor;
}

std::unique_ptr<SharedResource> SharedResourceMap::Entry::Replace(std::unique_ptr<SharedResource> resource) {
    for (const ResourceHandle& anchor : m_anchors) {
        if (!anchor.mp_block)
            continue;
        std::ignore = anchor.mp_block->resource.release();
        anchor.mp_block->resource.reset(resource.get());
    }
    return std::exchange(mp_resource, std::move(resource));
}

bool SharedResourceMap::Entry::IsIdle() const {
    return std::ranges::none_of(
        m_anchors, [](const ResourceHandle& anchor) { return anchor.mp_block && anchor.mp_block->count.load() > 1; });
}

ResourceHandle SharedResourceMap::Find(const Obj& obj, const std::type_info& family) {
    const auto lock = Common::LockBriefly(m_mutex);
    const Entries& entries = m_families[family];
    const auto found = entries.find(obj.Resolve(false));
    return found != entries.end() ? found->second->Lend() : ResourceHandle();
}

ResourceHandle SharedResourceMap::FindOrInsert(const Obj& obj, const std::type_info& family,
                                               std::unique_ptr<SharedResource> resource) {
    Obj* direct = obj.Resolve();
    // These two go after the lock: a resource's destructor may come back here.
    EntryPtr entry = std::make_unique<Entry>(std::move(resource));
    std::vector<EntryPtr> released;
    const auto lock = Common::LockBriefly(m_mutex);
    Entries& entries = m_families[family];
    if (const auto found = entries.find(direct); found != entries.end())
        return found->second->Lend();

    for (EntryPtr& forgotten : m_forgotten)
        if (forgotten->IsIdle())
            released.push_back(std::move(forgotten));
    std::erase(m_forgotten, nullptr);
    if (entries.size() > e_entries_before_eviction)
        released.push_back(EvictOne(entries));

    direct->m_has_resource = true;
    return entries.emplace(direct, std::move(entry)).first->second->Lend();
}

bool SharedResourceMap::IsInUse(const Obj& direct) const {
    const std::lock_guard lock(m_mutex);
    return std::ranges::any_of(m_families, [&](const auto& family) {
        const auto found = family.second.find(direct.Resolve(false));
        return found != family.second.end() && !found->second->IsIdle();
    });
}

void SharedResourceMap::Replace(const Obj& direct, const std::type_info& family, const Obj& direct_copy,
                                std::unique_ptr<SharedResource> resource) {
    std::unique_ptr<SharedResource> old;  // goes after the lock
    const std::lock_guard lock(m_mutex);
    Entries& entries = m_families[family];
    if (auto node = entries.extract(direct.Resolve(false))) {
        node.key() = direct_copy.Resolve();
        old = node.mapped()->Replace(std::move(resource));
        entries.insert(std::move(node));
    }
}

void SharedResourceMap::Forget(const Obj& direct) {
    const std::lock_guard lock(m_mutex);
    for (auto& [family, entries] : m_families)
        if (auto node = entries.extract(direct.Resolve(false)))
            m_forgotten.push_back(std::move(node.mapped()));
}

void SharedResourceMap::ForgetAll() {
    const std::lock_guard lock(m_mutex);
    for (auto& [family, entries] : m_families)
        for (auto& [direct, entry] : entries)
            m_forgotten.push_back(std::move(entry));
    m_families.clear();
}

void SharedResourceMap::Clear() {
    std::unique_lock lock(m_mutex);
    const auto released = std::exchange(m_families, {});  // without asking for memory: documents end like this
    lock.unlock();
    ClearForgotten();
}

void SharedResourceMap::ClearForgotten() {
    std::unique_lock lock(m_mutex);
    const std::vector<EntryPtr> released = std::exchange(m_forgotten, {});
    lock.unlock();
}

size_t SharedResourceMap::Size() const {
    const std::lock_guard lock(m_mutex);
    size_t size = 0;
    for (const auto& [family, entries] : m_families)
        size += entries.size();
    return size;
}

SharedResourceMap::EntryPtr SharedResourceMap::EvictOne(Entries& entries) {
    auto oldest = entries.end();
    for (auto each = entries.begin(); each != entries.end(); ++each) {
        Entry& entry = *each->second;
        if (!entry.IsIdle())
            continue;
        --entry.idle_counter;
        if (oldest == entries.end() || entry.idle_counter < oldest->second->idle_counter)
            oldest = each;
    }
    return oldest != entries.end() ? std::move(entries.extract(oldest).mapped()) : nullptr;
}

}  // namespace vnx::SDF
