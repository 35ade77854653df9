#include "SDF/ObjArena.h"

#include <atomic>
#include <new>
#include <utility>

#include "Common/Allocators.h"

namespace vnx::SDF {
namespace {

#if defined(__SANITIZE_ADDRESS__) || defined(__clang__)
constexpr size_t e_max_block = 0;  // the sanitizer and the fuzzer must see each block by itself
#else
constexpr size_t e_max_block = 1024;
#endif
constexpr size_t e_first_chunk = 4096;
constexpr size_t e_last_small_chunk = 128 << 10;

/// Stands for the blocks that a chunk has yet to give, so that giving one needs no atomic operation.
constexpr int64_t e_in_use = INT64_MAX;

thread_local ObjArena* t_arena = nullptr;

}  // namespace

struct ObjArena::Chunk {
    std::atomic<int64_t> block_count = e_in_use;

    void Release(int64_t count) {
        if (block_count.fetch_sub(count, std::memory_order_acq_rel) == count)
            Mallocator().Free(this);
    }
};

ObjArena::Scope::Scope(ObjArena& arena) : mp_outer(std::exchange(t_arena, t_arena ? t_arena : &arena)) {}

ObjArena::Scope::~Scope() { t_arena = mp_outer; }

// Before each block stands its chunk, or null.

void* ObjArena::Allocate(size_t size) {
    const size_t total = sizeof(Chunk*) + (size + 7) / 8 * 8;
    ObjArena* arena = t_arena;
    if (!arena || total > e_max_block)
        return new (::operator new(total)) Chunk*(nullptr) + 1;

    if (total > arena->m_room)
        arena->StartChunk();
    arena->m_room -= total;
    ++arena->m_block_count;
    return new (std::exchange(arena->mp_next, arena->mp_next + total)) Chunk*(arena->mp_chunk) + 1;
}

void ObjArena::Free(void* block) noexcept {
    Chunk** header = static_cast<Chunk**>(block) - 1;
    if (Chunk* chunk = *header)
        chunk->Release(1);
    else
        ::operator delete(header);
}

void ObjArena::StartChunk() {
    const size_t size = m_chunk_size == 0                   ? e_first_chunk
                        : m_chunk_size < e_last_small_chunk ? 2 * m_chunk_size
                                                            : e_huge_page_size;
    void* memory = AllocateAligned(size, alignof(std::max_align_t));
    if (!memory)
        FailToAllocate(size);
    if (size < e_huge_page_size)
        PrepareToFill(memory, size);
    LeaveChunk();
    mp_chunk = new (memory) Chunk;
    mp_next = reinterpret_cast<std::byte*>(mp_chunk + 1);
    m_room = size - sizeof(Chunk);
    m_chunk_size = size;
}

void ObjArena::LeaveChunk() noexcept {
    if (mp_chunk)
        mp_chunk->Release(e_in_use - std::exchange(m_block_count, 0));
}

}  // namespace vnx::SDF
