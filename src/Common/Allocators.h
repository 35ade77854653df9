#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "Common/AlignedBuffer.h"

namespace vnx {

class BasicAllocator {
public:
    virtual ~BasicAllocator() = default;

    /// Null when there is no memory.
    virtual void* Allocate(size_t size) = 0;
    virtual void Free(void* block) = 0;
    /// Keeps the contents. On failure returns null and leaves the old block alone.
    virtual void* Reallocate(void* block, size_t old_size, size_t new_size);
};

/// The C run-time's heap.
class Mallocator final : public BasicAllocator {
public:
    static Mallocator& get();

    void* Allocate(size_t size) override;
    void Free(void* block) override;
    void* Reallocate(void* block, size_t old_size, size_t new_size) override;
};

inline constexpr size_t e_huge_page_size = 2 << 20;

/// Null when there is no memory. Mallocator frees the block.
void* AllocateAligned(size_t size, size_t alignment);

/// Asks for huge pages for as much of a block that is yet untouched as they can hold.
void PreferHugePages(void* block, size_t size);

/// Gives a block its memory at once, for who is about to fill it: page by page that takes up to ten times as long.
void PrepareToFill(void* block, size_t size);

/// In a block that is prepared like that.
std::vector<uint8_t> CopyBytes(std::span<const uint8_t> bytes);

/// Throws Common::BadAllocException, with the size as its error code.
[[noreturn]] void FailToAllocate(size_t size);

template <size_t alignment>
class AlignedAllocator final : public BasicAllocator {
public:
    void* Allocate(size_t size) override { return AllocateAligned(size, alignment); }
    void Free(void* block) override { Mallocator::get().Free(block); }
};

/// Many small blocks that die together. They follow each other without gaps: to keep them aligned, ask for
/// multiples of 16 bytes.
class SlabAllocator final : public BasicAllocator {
public:
    explicit SlabAllocator(size_t slab_size) : m_slab_size(slab_size) {}

    /// Throws BadAllocException when there is no memory.
    void* Allocate(size_t size) override;
    void Free(void*) override {}

private:
    std::vector<Common::AlignedBuffer> m_slabs;
    size_t m_slab_size;
    uint8_t* mp_free = nullptr;
    size_t m_free_size = 0;
};

}  // namespace vnx
