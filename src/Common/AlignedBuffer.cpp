#include "Common/AlignedBuffer.h"

#include "Common/Allocators.h"

namespace vnx::Common {

void AlignedBuffer::Allocate(size_t num_bytes) {
    constexpr size_t cache_line = 64;
    Free();
    if (num_bytes == 0)
        return;
    mp_data = static_cast<uint8_t*>(AllocateAligned(num_bytes, cache_line));
    if (!mp_data)
        FailToAllocate(num_bytes);
    m_size = num_bytes;
}

void AlignedBuffer::Free() {
    Mallocator().Free(std::exchange(mp_data, nullptr));
    m_size = 0;
}

}  // namespace vnx::Common
