#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "SDF/CacheIdentifier.h"

namespace vnx::SDF {

struct DocAttachment;

/// Records the changes of a document for as long as it has cache keys, which ask it whether they still hold.
class CacheInvalidator {
public:
    ~CacheInvalidator();

    /// `child` is the direct object that the change concerns, or null.
    void OnModified(const Indirect& record, const Obj* child);
    /// For a cache that needs no keys: `listener` hears of each change at once, from the one who writes. To be called
    /// by an attachment when it is made; with nothing when it ends.
    void SetListener(const DocAttachment* owner, std::function<void(const Indirect& record)> listener);
    /// The keys of this page become invalid.
    void RemoveObject(const Indirect& record);
    /// Takes the document's read lock.
    bool IsInvalid(CacheIdentifier& key);

private:
    friend class CacheIdentifier;

    /// A record, and for a node of the page tree the entry that changed, where that is known.
    using Change = std::pair<const Obj*, std::string>;
    /// The changes since some moment. Keys that were made or confirmed at the same moment share them.
    using InvalidationState = std::set<Change>;

    void Register(CacheIdentifier& key);
    void Unregister(CacheIdentifier& key);
    std::shared_ptr<InvalidationState> GetCurrentState();

    std::vector<std::pair<const DocAttachment*, std::function<void(const Indirect&)>>> m_listeners;
    std::mutex m_mutex;  ///< Innermost. Readers make, check and drop keys side by side.
    std::atomic<bool> m_has_keys = false;
    std::map<CacheIdentifier*, std::shared_ptr<InvalidationState>> m_keys;
    std::vector<std::weak_ptr<InvalidationState>> m_states;  ///< The current one last.
};

}  // namespace vnx::SDF
