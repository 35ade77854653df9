#include "SDF/ResourceHandle.h"

#include "Common/LockBriefly.h"
#include "SDF/DocImpl.h"
#include "SDF/SharedResourceMap.h"

namespace vnx::SDF {

ResourceHandle::ResourceHandle(std::unique_ptr<SharedResource> resource)
    : mp_block(resource ? new Block{std::move(resource)} : nullptr) {}

ResourceHandle ResourceHandle::MakeStatic(std::unique_ptr<SharedResource> resource) {
    ResourceHandle handle(std::move(resource));
    if (handle.mp_block)
        handle.mp_block->is_static = true;
    return handle;
}

ResourceHandle ResourceHandle::FindOrBuild(const Obj& obj, const std::type_info& family, BuildCall call, void* build) {
    const Indirect* record = obj.GetIndirect();
    if (!record || obj.IsNull())
        return ResourceHandle(call(build));

    SharedResourceMap& cache = record->GetDocImpl().GetResources();
    if (ResourceHandle cached = cache.Find(obj, family))
        return cached;

    const auto lock = Common::LockBriefly(cache.m_build_mutex);
    if (ResourceHandle built_meanwhile = cache.Find(obj, family))
        return built_meanwhile;
    std::unique_ptr<SharedResource> built = call(build);
    return built ? cache.FindOrInsert(obj, family, std::move(built)) : ResourceHandle();
}

void ResourceHandle::Destroy(Block* block) noexcept { delete block; }

std::recursive_mutex& GetResourceMutex() {
    static std::recursive_mutex mutex;
    return mutex;
}

}  // namespace vnx::SDF
