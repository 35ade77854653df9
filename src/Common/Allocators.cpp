#include "Common/Allocators.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>

#include "Common/Exception.h"
#include "Common/Numeric.h"

namespace vnx {

void* BasicAllocator::Reallocate(void* block, size_t old_size, size_t new_size) {
    void* const moved = Allocate(new_size);
    if (moved && block) {
        std::memcpy(moved, block, std::min(old_size, new_size));
        Free(block);
    }
    return moved;
}

Mallocator& Mallocator::get() {
    static auto& instance = *new Mallocator;  // memory is freed until the very end
    return instance;
}

void* Mallocator::Allocate(size_t size) { return std::malloc(size); }

void Mallocator::Free(void* block) { std::free(block); }

void* Mallocator::Reallocate(void* block, size_t, size_t new_size) { return std::realloc(block, new_size); }

void* AllocateAligned(size_t size, size_t alignment) {
    void* block = nullptr;
    if (size < e_huge_page_size / 2 || size > SIZE_MAX / 2)
        return posix_memalign(&block, alignment, size) == 0 ? block : nullptr;

    // In a virtual machine the first touch of each 4 KB takes 20 microseconds (measured); of huge pages, under 3.
    size = (size + e_huge_page_size - 1) / e_huge_page_size * e_huge_page_size;
    if (posix_memalign(&block, e_huge_page_size, size) != 0)
        return nullptr;
    madvise(block, size, MADV_HUGEPAGE);
    return block;
}

void PreferHugePages(void* block, size_t size) {
    if (std::align(e_huge_page_size, e_huge_page_size, block, size))
        madvise(block, size - size % e_huge_page_size, MADV_HUGEPAGE);
}

void PrepareToFill(void* block, size_t size) {
    constexpr size_t e_page_size = 4096, e_worth_a_call = 4 * e_page_size;
    if (std::align(e_page_size, e_page_size, block, size) && size >= e_worth_a_call)
        madvise(block, size - size % e_page_size, MADV_POPULATE_WRITE);
}

std::vector<uint8_t> CopyBytes(std::span<const uint8_t> bytes) {
    std::vector<uint8_t> copy;
    copy.reserve(bytes.size());
    PrepareToFill(copy.data(), bytes.size());
    copy.assign(bytes.begin(), bytes.end());
    return copy;
}

void FailToAllocate(size_t size) {
    throw Common::BadAllocException("failed to allocate", __LINE__, __FILE__, "Allocate(UInt32 num_bytes)",
                                    "Bad Allocation", Common::SaturateCast<uint32_t>(size));
}

void* SlabAllocator::Allocate(size_t size) {
    if (!mp_free || size > m_free_size) {
        Common::AlignedBuffer& slab = m_slabs.emplace_back(std::max(size, m_slab_size));
        mp_free = slab.GetData();
        m_free_size = slab.GetSize();
    }
    m_free_size -= size;
    return std::exchange(mp_free, mp_free + size);
}

}  // namespace vnx
