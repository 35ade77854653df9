#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <typeinfo>
#include <utility>

#include "SDF/SharedResource.h"

namespace vnx::SDF {

/// A counted handle to a `SharedResource`. Copying and releasing take no lock and may happen on any thread.
/// The handles of a cached resource turn empty when its document is destroyed, or saved without its object.
class VNX_API ResourceHandle {
public:
    ResourceHandle() = default;
    /// A resource that no document caches: it goes with its last handle.
    explicit ResourceHandle(std::unique_ptr<SharedResource> resource);
    /// A resource that lives as long as the process. Its handles aren't counted.
    static ResourceHandle MakeStatic(std::unique_ptr<SharedResource> resource);

    /// The `Family` (`FontImpl`, say) that the document of `obj` has cached for it; else `build()` makes it and returns
    /// a `std::unique_ptr`, null for an empty handle. A document builds one resource at a time, and `build` may ask for
    /// further ones. Nothing is cached for an object that belongs to no document.
    template <class Family, class Build>
    static ResourceHandle FindOrBuild(const Obj& obj, Build build) {
        const auto call = [](void* f) -> std::unique_ptr<SharedResource> { return (*static_cast<Build*>(f))(); };
        return FindOrBuild(obj, typeid(Family), call, &build);
    }

    ResourceHandle(const ResourceHandle& other) noexcept : mp_block(other.mp_block) {
        if (IsCounted())
            mp_block->count.fetch_add(1, std::memory_order_relaxed);
    }
    ResourceHandle(ResourceHandle&& other) noexcept : mp_block(std::exchange(other.mp_block, nullptr)) {}
    ResourceHandle& operator=(const ResourceHandle& other) noexcept {
        return mp_block == other.mp_block ? *this : *this = ResourceHandle(other);
    }
    ResourceHandle& operator=(ResourceHandle&& other) noexcept {
        std::swap(mp_block, other.mp_block);
        return *this;
    }
    ~ResourceHandle() { Release(); }

    /// Null for an empty handle.
    template <class Resource = SharedResource>
    Resource* Get() const {
        return mp_block ? static_cast<Resource*>(mp_block->resource.get()) : nullptr;
    }
    explicit operator bool() const { return Get() != nullptr; }
    bool operator==(const ResourceHandle& other) const { return Get() == other.Get(); }

    void Release() noexcept {
        if (IsCounted() && mp_block->count.fetch_sub(1, std::memory_order_acq_rel) == 1)
            Destroy(mp_block);
        mp_block = nullptr;
    }

private:
    friend class SharedResourceMap;

    struct Block {
        std::unique_ptr<SharedResource> resource;
        bool is_static = false;
        std::atomic<int> count = 1;
    };
    using BuildCall = std::unique_ptr<SharedResource> (*)(void* build);

    static ResourceHandle FindOrBuild(const Obj& obj, const std::type_info& family, BuildCall call, void* build);
    static void Destroy(Block* block) noexcept;
    bool IsCounted() const { return mp_block && !mp_block->is_static; }

    Block* mp_block = nullptr;
};

/// Guards the resources and settings that all documents share. Don't call `FindOrBuild` while holding it.
VNX_API std::recursive_mutex& GetResourceMutex();

}  // namespace vnx::SDF
