#include "Common/AlignedBuffer.h"

#include "Common/Allocators.h"
#include "Common/LargeBlocks.h"

namespace vnx::Common {

void AlignedBuffer::Allocate(size_t num_bytes) {
    constexpr size_t cache_line = 64;
    Free();
    if (num_bytes == 0)
        return;
    mp_data = num_bytes < e_large_block ? static_cast<uint8_t*>(AllocateAligned(num_bytes, cache_line))
                                        : TakeLargeBlock(num_bytes);
    if (!mp_data)
        FailToAllocate(num_bytes);
    m_size = num_bytes;
}

void AlignedBuffer::Free() {
    if (m_size < e_large_block)
        Mallocator().Free(mp_data);
    else
        ReturnLargeBlock(mp_data, m_size);
    mp_data = nullptr;
    m_size = 0;
}

}  // namespace vnx::Common
