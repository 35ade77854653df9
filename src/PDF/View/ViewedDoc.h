#pragma once

#include <atomic>

#include "PDF/DispCache/DispCache.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {

/// What viewers keep with a document.
struct ViewedDoc : SDF::DocAttachment {
    std::atomic<bool> has_been_shown = false;
    /// Of the display lists; 0 for none.
    std::atomic<uint64_t> cache_limit = DispCache::default_limit.load();
    std::atomic<bool> is_cache_on_disk = DispCache::is_on_disk_by_default.load();

    static ViewedDoc& Of(SDF::SDFDoc& doc) { return doc.GetImpl().GetAttachment<ViewedDoc>(); }
};

}  // namespace vnx::PDF
