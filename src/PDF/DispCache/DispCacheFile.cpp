/*
 * Cuts pieces from the front of one free block; when a piece doesn't fit, a new block replaces it
 * and the old rest stays unused.
 */
#include "PDF/DispCache/DispCacheFile.h"

#include <algorithm>

namespace vnx::PDF {
namespace {

constexpr uint64_t e_alignment = 16;
constexpr uint64_t e_largest_step = 2 << 20;

constexpr uint64_t RoundUp(uint64_t size, uint64_t unit) { return (size + unit - 1) / unit * unit; }

}  // namespace

std::span<uint8_t> DispCacheFile::Allocate(uint64_t size) {
    const uint64_t taken = RoundUp(size, e_alignment);
    std::unique_lock lock(m_mutex);
    if (taken > m_free.size()) {
        // Growth doubles the file up to steps of 2 MiB: at 1 MiB it adds 1 MiB, at 8 MiB only 2,
        // unless the piece is larger.
        const uint64_t block = RoundUp(std::max(taken, std::min(m_size, e_largest_step)), CacheStorage::e_granularity);
        lock.unlock();
        m_reserve(block);
        lock.lock();
        m_free = mp_storage->Grow(block);
        m_size += block;
    }
    return std::exchange(m_free, m_free.subspan(taken)).first(size);
}

}  // namespace vnx::PDF
