#include "PDF/DispCache/Disp.h"

#include <shared_mutex>

#include "PDF/DispCache/CacheException.h"
#include "PDF/DispCache/DispCache.h"
#include "PDF/Image/ImageBase.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {
namespace {

/// Content that borrows resources needs a list for each way that leads to it, and there can be billions of ways.
constexpr size_t e_max_views_of_content = 4;

}  // namespace

Disp::Disp(DispCache& cache, const Page& page, uint64_t generation)
    : mp_cache(cache.weak_from_this()),
      m_doc(*page.GetSDFObj()->GetDoc()),
      m_page_number(page.GetIndex()),
      m_key(page.GetSDFObj()),
      m_content_file(MakeFile(cache, "ContentStreams", generation)),
      m_image_file(MakeFile(cache, "Images", generation)) {}

Disp::~Disp() {
    if (const auto cache = mp_cache.lock())
        cache->Release(m_size);
}

bool Disp::IsValid() {
    const std::shared_lock read_lock(m_doc.GetImpl().GetLock());  // first: a writer may want the mutex too
    const std::lock_guard lock(m_key_mutex);
    return !m_is_interrupted && !m_key.IsInvalid();
}

Disp::FoundView Disp::GetObjectView(SDF::Obj* content, const ContentResources& resources) {
    const std::lock_guard lock(m_view_mutex);
    std::list<DispView>& views = m_views[SDF::Identity(content)];
    for (DispView& view : views)
        if (view.Serves(resources))
            return {&view, false};
    if (views.size() == e_max_views_of_content)
        return {nullptr, false};
    return {&views.emplace_back(content, resources), true};
}

std::shared_ptr<CachedImage> Disp::GetCachedImage(const ImageBase& image, const CachedImageFormat& format) {
    const SDF::Obj* key = SDF::Identity(image.GetImageXObject());
    if (!key)
        return nullptr;
    const ColorSpace color_space = format.is_mask ? ColorSpace() : image.GetImageColorSpace();
    const auto share = [this](const KeptImage& kept) {  // its pixels lie in our file
        return std::shared_ptr<CachedImage>(shared_from_this(), kept.image.get());
    };

    const std::lock_guard lock(m_image_mutex);
    const auto [first, end] = m_images.equal_range(key);
    for (auto entry = first; entry != end; ++entry)
        if (entry->second.format == format && entry->second.color_space == color_space)
            return share(entry->second);

    auto made = std::make_shared<CachedImage>(image, format);
    made->KeepProgress();
    made->SetMipLevels(made->ComputeMipLevels());
    try {
        made->SetBuffer(m_image_file.Allocate(made->GetBufferSize()).data());
    } catch (const CacheException&) {
        return nullptr;
    }
    return share(m_images.emplace(key, KeptImage{std::move(made), format, color_space})->second);
}

void Disp::Reserve(uint64_t size) {
    const auto cache = mp_cache.lock();
    if (!cache)
        throw CacheException();
    cache->Reserve(size, m_page_number);
    m_size += size;
}

DispCacheFile Disp::MakeFile(DispCache& cache, std::string_view kind, uint64_t generation) {
    const std::string name = "DispCache-" + std::string(kind) + '#' + std::to_string(m_key.GetPage()->GetObjNum()) +
                             '_' + std::to_string(generation) + ".vnx";
    return {cache.MakeStorage(name), [this](uint64_t size) { Reserve(size); }};
}

}  // namespace vnx::PDF
