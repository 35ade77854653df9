#include "PDF/Color/CMS/LittleCMS.h"

#include "Common/ByteSpan.h"

namespace vnx::CMS {

namespace {

constexpr size_t e_max_cached_transforms = 32;

}  // namespace

LittleCMS::LittleCMS(Profiles profiles) : m_profiles(std::move(profiles)) {
    for (size_t from = 0; from < m_profiles.size(); ++from)
        for (size_t to = size_t(DeviceModel::e_rgb); to < m_profiles.size(); ++to)
            if (from != to && m_profiles[from] && m_profiles[to])
                m_device_transforms[from][to] = ColorTransform::Create(*m_profiles[from], *m_profiles[to]);
}

TransformPtr LittleCMS::CreateTransform(const ProfilePtr& from, DeviceModel to) const {
    const ProfilePtr& target = m_profiles[int(to)];
    if (!from || !target)
        return nullptr;

    auto& cache = m_cache[int(to)];
    const std::string_view key = Common::AsText(from->GetData());
    std::unique_lock lock(m_cache_mutex);
    if (const auto found = cache.find(key); found != cache.end())
        return found->second.transform;

    lock.unlock();
    TransformPtr transform = ColorTransform::Create(*from, *target);
    lock.lock();

    if (cache.size() >= e_max_cached_transforms)
        cache.clear();
    return cache.try_emplace(key, Cached{from, std::move(transform)}).first->second.transform;
}

}  // namespace vnx::CMS
