#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "PDF/DispCache/CacheStorage.h"

namespace vnx::PDF {

/// Hands out pieces of a storage, which it grows as far as it is allowed to. Any thread may ask.
class DispCacheFile {
public:
    /// `reserve` is asked before each growth, with no lock held, and throws `CacheException` to refuse it.
    DispCacheFile(std::unique_ptr<CacheStorage> storage, std::function<void(uint64_t size)> reserve)
        : mp_storage(std::move(storage)), m_reserve(std::move(reserve)) {}

    /// Aligned to 16 bytes, and good as long as the file.
    std::span<uint8_t> Allocate(uint64_t size);

private:
    std::unique_ptr<CacheStorage> mp_storage;
    std::function<void(uint64_t size)> m_reserve;

    std::mutex m_mutex;
    std::span<uint8_t> m_free;
    uint64_t m_size = 0;
};

}  // namespace vnx::PDF
