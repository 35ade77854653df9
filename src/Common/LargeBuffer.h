#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "Common/AlignedBuffer.h"

namespace vnx::Common {

/// Room for the pixels of a large image: from the heap while that works, otherwise a mapping of its own.
class LargeBuffer {
public:
    /// Drops the old contents; asking for 0 bytes changes nothing. Throws BadAllocException.
    void Allocate(size_t num_bytes);
    void Free();

    uint8_t* GetData() { return mp_mapping ? mp_mapping.get() : m_heap.GetData(); }
    size_t GetCapacity() const { return mp_mapping ? mp_mapping.get_deleter().size : m_heap.GetSize(); }

private:
    struct Unmap {
        size_t size;
        void operator()(uint8_t* mapping) const;
    };

    AlignedBuffer m_heap;
    std::unique_ptr<uint8_t, Unmap> mp_mapping;
};

/// Keeps buffers between images, so that of many similar ones only the first allocates. For one user at a time.
class LargeBufferPool {
public:
    /// Not initialised; the caller's until ReleaseAll.
    std::span<uint8_t> Acquire(size_t size);
    void ReleaseAll();
    /// Gives back the memory of the buffers that are not in use.
    void TrimFree();

private:
    LargeBuffer TakeBestFit(size_t size);

    std::vector<LargeBuffer> m_free;
    std::vector<LargeBuffer> m_in_use;
};

}  // namespace vnx::Common
