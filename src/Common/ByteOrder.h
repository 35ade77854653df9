#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace vnx::Common {

// Numbers of 1 to 8 bytes in a file's data. One that isn't wholly inside the data reads as 0.

constexpr uint64_t ReadBigEndian(std::span<const uint8_t> data, uint64_t offset, size_t size) {
    uint64_t value = 0;
    if (offset <= data.size() && size <= data.size() - offset)
        for (size_t i = 0; i < size; ++i)
            value = value << 8 | data[offset + i];
    return value;
}

constexpr uint64_t ReadLittleEndian(std::span<const uint8_t> data, uint64_t offset, size_t size) {
    return __builtin_bswap64(ReadBigEndian(data, offset, size)) >> (64 - 8 * size);
}

constexpr void StoreBigEndian(uint8_t* out, uint64_t value, size_t size) {
    for (; size > 0; value >>= 8)
        out[--size] = static_cast<uint8_t>(value);
}

inline void AppendBigEndian(std::vector<uint8_t>& out, uint64_t value, size_t size) {
    while (size-- > 0)
        out.push_back(static_cast<uint8_t>(value >> 8 * size));
}

}  // namespace vnx::Common
