#include "SDF/CacheInvalidator.h"

#include <algorithm>
#include <shared_mutex>

#include "SDF/DocImpl.h"

namespace vnx::SDF {
namespace {

std::string FindPageEntry(const Indirect& record, const Obj* child) {
    if (child && record.IsLoaded() && IsPageTreeNode(record))
        for (const auto [key, value] : record.Entries())
            if (value == child)
                return key->GetName();
    return {};
}

}  // namespace

CacheInvalidator::~CacheInvalidator() {
    for (const auto& [key, state] : m_keys)
        key->mp_page = nullptr;
}

void CacheInvalidator::OnModified(const Indirect& record, const Obj* child) {
    for (const auto& [owner, listener] : m_listeners)
        listener(record);
    if (!m_has_keys)
        return;
    const Change change(&record, FindPageEntry(record, child));
    const std::lock_guard lock(m_mutex);
    for (const auto& live : m_states)
        if (const auto state = live.lock())
            state->insert(change);
}

void CacheInvalidator::SetListener(const DocAttachment* owner, std::function<void(const Indirect&)> listener) {
    std::erase_if(m_listeners, [owner](const auto& entry) { return entry.first == owner; });
    if (listener)
        m_listeners.emplace_back(owner, std::move(listener));
}

void CacheInvalidator::RemoveObject(const Indirect& record) {
    if (!m_has_keys)
        return;
    const std::lock_guard lock(m_mutex);
    for (const auto& [key, state] : m_keys)
        if (key->mp_page == &record)
            key->mp_page = nullptr;
    std::erase_if(m_keys, [](const auto& entry) { return !entry.first->mp_page; });
}

bool CacheInvalidator::IsInvalid(CacheIdentifier& key) {
    if (!key.mp_page)
        return true;
    const std::shared_lock read_lock(key.mp_page->GetDocImpl().GetLock());
    std::unique_lock lock(m_mutex);
    if (!key.mp_page)
        return true;
    const std::shared_ptr<InvalidationState> state = m_keys.at(&key);
    lock.unlock();  // finding the dependencies loads objects; nothing is recorded while the read lock is held

    for (const auto& [record, entry] : *state)
        if (!key.IsIgnoredEntry(entry) && key.GetDependencies().contains(record))
            return true;
    lock.lock();
    m_keys.at(&key) = GetCurrentState();
    return false;
}

void CacheInvalidator::Register(CacheIdentifier& key) {
    const std::lock_guard lock(m_mutex);
    m_keys[&key] = GetCurrentState();
    m_has_keys = true;
}

void CacheInvalidator::Unregister(CacheIdentifier& key) {
    const std::lock_guard lock(m_mutex);
    m_keys.erase(&key);
    m_has_keys = !m_keys.empty();
}

std::shared_ptr<CacheInvalidator::InvalidationState> CacheInvalidator::GetCurrentState() {
    if (auto current = m_states.empty() ? nullptr : m_states.back().lock(); current && current->empty())
        return current;
    std::erase_if(m_states, [](const auto& state) { return state.expired(); });
    auto fresh = std::make_shared<InvalidationState>();
    m_states.push_back(fresh);
    return fresh;
}

}  // namespace vnx::SDF
