#include "Common/LargeBlocks.h"

#include <sys/mman.h>

#include <algorithm>
#include <mutex>
#include <vector>

#include "Common/Allocators.h"

namespace vnx::Common {
namespace {

/// Smaller blocks are kept for the next who asks: their pages, touched one by one, would take longer than what most do
/// with them. Huge pages come at once.
constexpr size_t e_least_huge = e_huge_page_size / 2, e_granularity = 64 << 10;
constexpr size_t e_most_kept_bytes = 2 << 20, e_most_kept = e_most_kept_bytes / (128 << 10);

struct Block {
    uint8_t* data;
    size_t size;
};

struct KeptBlocks {
    KeptBlocks() { blocks.reserve(e_most_kept + 1); }

    std::mutex mutex;
    std::vector<Block> blocks;  // the last ones returned
    size_t num_bytes = 0;
};

/// Never destroyed: static objects may hold blocks, too.
KeptBlocks& GetKept() {
    static auto* const kept = new KeptBlocks;
    return *kept;
}

/// Null when none has that size. Only tries the lock, which may have been somebody's when this process was forked off.
uint8_t* TakeKept(size_t size) {
    KeptBlocks& kept = GetKept();
    const std::unique_lock lock(kept.mutex, std::try_to_lock);
    const auto block = lock ? std::ranges::find(kept.blocks, size, &Block::size) : kept.blocks.end();
    if (!lock || block == kept.blocks.end())
        return nullptr;
    uint8_t* const data = block->data;
    kept.num_bytes -= size;
    kept.blocks.erase(block);
    return data;
}

void Unmap(const Block& block) { munmap(block.data, block.size); }

void Keep(const Block& block) {
    KeptBlocks& kept = GetKept();
    const std::unique_lock lock(kept.mutex, std::try_to_lock);
    if (!lock)
        return Unmap(block);
    kept.blocks.push_back(block);
    kept.num_bytes += block.size;
    while (kept.num_bytes > e_most_kept_bytes) {
        Unmap(kept.blocks.front());
        kept.num_bytes -= kept.blocks.front().size;
        kept.blocks.erase(kept.blocks.begin());
    }
}

size_t RoundUp(size_t size) {
    const size_t unit = size < e_least_huge ? e_granularity : e_huge_page_size;
    return (size + unit - 1) / unit * unit;
}

uint8_t* Map(size_t size, int flags) {
    void* const mapping = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | flags, -1, 0);
    return mapping == MAP_FAILED ? nullptr : static_cast<uint8_t*>(mapping);
}

uint8_t* MapHugePages(size_t size) {
    uint8_t* const mapping = Map(size + e_huge_page_size, 0);
    if (!mapping)
        return nullptr;
    const size_t before = -reinterpret_cast<uintptr_t>(mapping) % e_huge_page_size;
    if (before > 0)
        munmap(mapping, before);
    munmap(mapping + before + size, e_huge_page_size - before);
    madvise(mapping + before, size, MADV_HUGEPAGE);
    return mapping + before;
}

}  // namespace

uint8_t* TakeLargeBlock(size_t size) {
    if (size > SIZE_MAX / 2)
        return nullptr;
    size = RoundUp(size);
    if (size >= e_huge_page_size)
        return MapHugePages(size);
    uint8_t* const kept = TakeKept(size);
    return kept ? kept : Map(size, MAP_POPULATE);
}

void ReturnLargeBlock(uint8_t* data, size_t size) {
    const Block block{data, RoundUp(size)};
    block.size >= e_huge_page_size ? Unmap(block) : Keep(block);
}

}  // namespace vnx::Common
