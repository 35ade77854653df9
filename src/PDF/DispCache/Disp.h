#pragma once

#include <list>
#include <unordered_map>

#include "PDF/Color/ColorSpace.h"
#include "PDF/DispCache/DispCacheFile.h"
#include "PDF/DispCache/DispView.h"
#include "PDF/Image/Levels/CachedImage.h"
#include "PDF/Page.h"
#include "SDF/CacheIdentifier.h"

namespace vnx::PDF {

class DispCache;

/// What is cached for one page: the display lists of its content and of all nested in it, and its decoded images.
/// Whoever uses it holds a shared pointer, so it can leave the cache at any time.
class Disp : public std::enable_shared_from_this<Disp> {
public:
    struct FoundView {
        DispView* view;  ///< Null for content that is not worth another list.
        bool is_new;     ///< The caller must have it recorded.
    };

    Disp(DispCache& cache, const Page& page, uint64_t generation);
    ~Disp();

    SDF::SDFDoc& GetDoc() const { return m_doc; }
    int GetPageNumber() const { return m_page_number; }
    uint64_t GetSize() const { return m_size; }
    /// False once the page has changed, or when a recording was cut short that may succeed another time.
    bool IsValid();

    FoundView GetObjectView(SDF::Obj* content, const ContentResources& resources);
    /// Null when there is no room for it.
    std::shared_ptr<CachedImage> GetCachedImage(const ImageBase& image, const CachedImageFormat& format);

    DispCacheFile& GetContentFile() { return m_content_file; }
    /// Counts so many more bytes against the cache's limit, or throws `CacheException`.
    void Reserve(uint64_t size);

    /// Tells the worker that records the page to give up.
    void RequestStop() { m_stop = true; }
    const Common::CancelFlag* GetStopFlag() const { return &m_stop; }
    void NoteInterruption() { m_is_interrupted = true; }

private:
    struct KeptImage {
        std::shared_ptr<CachedImage> image;
        CachedImageFormat format;
        ColorSpace color_space;  ///< Default colour spaces can give one image several.
    };

    DispCacheFile MakeFile(DispCache& cache, std::string_view kind, uint64_t generation);

    std::weak_ptr<DispCache> mp_cache;
    SDF::SDFDoc& m_doc;
    int m_page_number;
    std::atomic<uint64_t> m_size = 0;
    Common::CancelFlag m_stop = false;
    std::atomic<bool> m_is_interrupted = false;

    std::mutex m_key_mutex;
    SDF::DispCacheIdentifier m_key;
    DispCacheFile m_content_file;
    DispCacheFile m_image_file;

    std::mutex m_view_mutex;
    std::unordered_map<const SDF::Obj*, std::list<DispView>> m_views;
    std::mutex m_image_mutex;  ///< Taken before the cache's.
    std::unordered_multimap<const SDF::Obj*, KeptImage> m_images;
};

}  // namespace vnx::PDF
