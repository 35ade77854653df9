#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>

#include "Common/Export.h"

namespace vnx::Common {

/// A heap block that starts on a 64-byte boundary. Its bytes are not initialised.
class VNX_API AlignedBuffer {
public:
    AlignedBuffer() = default;
    explicit AlignedBuffer(size_t num_bytes) { Allocate(num_bytes); }
    AlignedBuffer(AlignedBuffer&& other) noexcept { Swap(other); }
    AlignedBuffer& operator=(AlignedBuffer other) noexcept {
        Swap(other);
        return *this;
    }
    ~AlignedBuffer() { Free(); }

    /// Drops the old contents. Throws BadAllocException.
    void Allocate(size_t num_bytes);
    void Free();

    uint8_t* GetData() { return mp_data; }
    const uint8_t* GetData() const { return mp_data; }
    size_t GetSize() const { return m_size; }
    std::span<uint8_t> Bytes() { return {mp_data, m_size}; }
    std::span<const uint8_t> Bytes() const { return {mp_data, m_size}; }

private:
    void Swap(AlignedBuffer& other) noexcept {
        std::swap(mp_data, other.mp_data);
        std::swap(m_size, other.m_size);
    }

    uint8_t* mp_data = nullptr;
    size_t m_size = 0;
};

}  // namespace vnx::Common
