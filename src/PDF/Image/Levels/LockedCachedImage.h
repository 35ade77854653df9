#pragma once

#include "PDF/Image/Levels/CachedImage.h"

namespace vnx::PDF {

/// Shares a cached image and holds its mutex.
class LockedCachedImage {
public:
    explicit LockedCachedImage(std::shared_ptr<CachedImage> image)
        : mp_image(std::move(image)), m_lock(mp_image->m_mutex) {}

    CachedImage& operator*() const { return *mp_image; }
    CachedImage* operator->() const { return mp_image.get(); }

private:
    std::shared_ptr<CachedImage> mp_image;
    std::unique_lock<std::mutex> m_lock;
};

}  // namespace vnx::PDF
