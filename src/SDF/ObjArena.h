#pragma once

#include <cstddef>
#include <cstdint>

#include "Common/Export.h"

namespace vnx::SDF {

/// Memory for objects and their parts. While a file is read it comes from large chunks, since those objects are many
/// and mostly die together; at other times from the heap. A chunk goes with its last block, on whichever thread, so no
/// block depends on its arena or its document.
class VNX_API ObjArena {
public:
    /// While one lives, its thread allocates from the arena, unless it does so from another already.
    class Scope {
    public:
        explicit Scope(ObjArena& arena);
        ~Scope();

    private:
        ObjArena* mp_outer;
    };

    ObjArena() = default;
    ObjArena(const ObjArena&) = delete;
    ObjArena& operator=(const ObjArena&) = delete;
    ~ObjArena() { LeaveChunk(); }

    /// Aligned to 8 bytes.
    static void* Allocate(size_t size);
    static void Free(void* block) noexcept;

private:
    struct Chunk;

    void StartChunk();
    void LeaveChunk() noexcept;

    Chunk* mp_chunk = nullptr;
    std::byte* mp_next = nullptr;
    size_t m_room = 0;
    size_t m_chunk_size = 0;
    int64_t m_block_count = 0;
};

/// For the containers inside objects.
template <class T>
struct ObjAllocator {
    using value_type = T;

    ObjAllocator() = default;
    template <class Other>
    ObjAllocator(const ObjAllocator<Other>&) {}
    bool operator==(const ObjAllocator&) const = default;

    T* allocate(size_t count) { return static_cast<T*>(ObjArena::Allocate(count * sizeof(T))); }
    void deallocate(T* block, size_t) { ObjArena::Free(block); }
};

}  // namespace vnx::SDF
