#pragma once

#include <map>
#include <mutex>
#include <vector>

#include "SDF/ResourceHandle.h"

namespace vnx::SDF {

/// A document's cache of resources, filled by `ResourceHandle::FindOrBuild`. Its key is the direct object together with
/// the family of the resource, since a file can name one object as a font and as a function.
class SharedResourceMap {
public:
    ~SharedResourceMap() { Clear(); }

    /// Empty when nothing is cached; loads nothing.
    ResourceHandle Find(const Obj& obj, const std::type_info& family);
    /// Caches `resource` unless there is one already. In a full map, the one unused for longest makes room.
    ResourceHandle FindOrInsert(const Obj& obj, const std::type_info& family, ResourceHandle resource);
    /// The next request for the object builds anew; handles in use keep their resource.
    void Forget(const Obj& direct);
    /// `Forget` for every object.
    void ForgetAll();
    /// Deletes every resource and empties the handles that still point at one. No other thread may be using them.
    void Clear();

    size_t Size() const;

private:
    friend class ResourceHandle;

    struct Entry {
        const std::type_info* family;
        ResourceHandle anchor;
        int idle_counter = 1;
    };
    using Entries = std::multimap<const Obj*, Entry>;

    /// Whether no handle but this one holds the resource.
    static bool IsIdle(const ResourceHandle& anchor);
    Entry* FindEntry(const Obj* direct, const std::type_info& family);
    void EvictOne(std::vector<ResourceHandle>& released);

    std::recursive_mutex m_build_mutex;  ///< Held while a resource is built.
    mutable std::mutex m_mutex;          ///< Innermost: no resource is built or deleted under it.
    Entries m_entries;
    std::vector<ResourceHandle> m_forgotten;  ///< Deleted by the next insertion, once no handle uses them.
};

}  // namespace vnx::SDF
