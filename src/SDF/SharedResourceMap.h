#pragma once

#include <array>
#include <map>
#include <mutex>
#include <typeindex>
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
    /// Caches `resource` unless there is one already. Where its family has many, the one of them that was unused for
    /// longest makes room: a page of a thousand shadings doesn't cost the next one its fonts.
    ResourceHandle FindOrInsert(const Obj& obj, const std::type_info& family, std::unique_ptr<SharedResource> resource);
    /// Whether anybody has a handle on a resource of the object.
    bool IsInUse(const Obj& direct) const;
    /// All handles on the object's resource get another one, which was built from a copy of the object and is cached
    /// for that. No other thread may be using them.
    void Replace(const Obj& direct, const std::type_info& family, const Obj& direct_copy,
                 std::unique_ptr<SharedResource> resource);
    /// The next request for the object builds anew; handles in use keep their resource.
    void Forget(const Obj& direct);
    /// `Forget` for every object.
    void ForgetAll();
    /// Deletes every resource and empties the handles that still point at one. No other thread may be using them.
    void Clear();
    /// The same for what was forgotten, because its object was replaced or deleted.
    void ClearForgotten();
    /// For a save: what was built from objects that have changed since the last one is deleted. Where handles are in
    /// use they keep it, but the next request builds anew.
    void ClearOutdated();

    size_t Size() const;

private:
    friend class ResourceHandle;

    /// Owns a resource. Every "q" copies the handles of a graphics state, and with one count for all, eight threads
    /// read no faster than one. So each thread gets handles that are counted apart, and only borrow the resource.
    class Entry {
    public:
        explicit Entry(std::unique_ptr<SharedResource> resource) : mp_resource(std::move(resource)) {}
        /// Empties the handles that are still in use.
        ~Entry();

        ResourceHandle Lend();
        /// Returns the old one.
        std::shared_ptr<SharedResource> Replace(std::shared_ptr<SharedResource> resource);
        bool IsIdle() const;

        int idle_counter = 1;
        bool is_outdated = false;

    private:
        std::shared_ptr<SharedResource> mp_resource;
        std::array<ResourceHandle, 16> m_anchors;  ///< By thread. Each is made on first use.
    };
    using EntryPtr = std::unique_ptr<Entry>;
    using Entries = std::multimap<const Obj*, EntryPtr>;  ///< The newest of an object last; those before are outdated.

    /// Null when there is none.
    static Entry* FindCurrent(Entries& entries, const Obj* direct);
    /// Null when all are in use.
    static EntryPtr EvictOne(Entries& entries);

    std::recursive_mutex m_build_mutex;  ///< Held while a resource is built.
    mutable std::mutex m_mutex;          ///< Innermost: no resource is built or deleted under it.
    std::map<std::type_index, Entries> m_families;
    std::vector<EntryPtr> m_forgotten;  ///< Deleted by the next insertion, once no handle uses them.
};

}  // namespace vnx::SDF
