#include "Common/LargeBuffer.h"

#include <sys/mman.h>

#include <algorithm>
#include <iterator>

#include "Common/Allocators.h"
#include "Common/Exception.h"

namespace vnx::Common {

void LargeBuffer::Unmap::operator()(uint8_t* mapping) const { munmap(mapping, size); }

void LargeBuffer::Allocate(size_t num_bytes) {
    constexpr size_t heap_limit = size_t{1} << 30;
    if (num_bytes == 0)
        return;
    Free();
    if (num_bytes < heap_limit) {
        try {
            return m_heap.Allocate(num_bytes);
        } catch (const BadAllocException&) {
            // A mapping needs no room in the heap.
        }
    }
    void* const mapping = mmap(nullptr, num_bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapping == MAP_FAILED)
        FailToAllocate(num_bytes);
    mp_mapping = {static_cast<uint8_t*>(mapping), Unmap{num_bytes}};
}

void LargeBuffer::Free() {
    m_heap.Free();
    mp_mapping.reset();
}

std::span<uint8_t> LargeBufferPool::Acquire(size_t size) {
    constexpr size_t page = 4096;
    LargeBuffer buffer = TakeBestFit(size);
    if (buffer.GetCapacity() < size)
        buffer.Allocate(std::max(size, (size + page - 1) / page * page));
    return {m_in_use.emplace_back(std::move(buffer)).GetData(), size};
}

/// The smallest free buffer that is large enough, or else the largest.
LargeBuffer LargeBufferPool::TakeBestFit(size_t size) {
    if (m_free.empty())
        return {};
    const auto best = std::ranges::min_element(m_free, {}, [size](const LargeBuffer& buffer) {
        const size_t capacity = buffer.GetCapacity();
        return std::pair(capacity < size, capacity < size ? size - capacity : capacity - size);
    });
    LargeBuffer taken = std::move(*best);
    m_free.erase(best);
    return taken;
}

void LargeBufferPool::ReleaseAll() {
    std::move(m_in_use.rbegin(), m_in_use.rend(), std::back_inserter(m_free));
    m_in_use.clear();
}

void LargeBufferPool::TrimFree() { m_free.clear(); }

}  // namespace vnx::Common
