#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "Filters/JBIG2/Budget.h"

namespace vnx::Filters::JBIG2 {

/// The fields of a segment, most significant bit first.
class BitInput {
public:
    explicit BitInput(std::span<const uint8_t> data) : m_data(data) {}

    /// Some writers leave out the code that ends the last list, so a few zeros follow the data.
    unsigned ReadBit() {
        constexpr size_t grace = 4;
        const size_t index = m_position / 8;
        VNX_CHECK(index < m_data.size() + grace, e_damaged);
        const unsigned byte = index < m_data.size() ? m_data[index] : 0;
        return byte >> (~m_position++ & 7) & 1;
    }
    /// Up to 32.
    uint32_t Read(int bits) {
        uint32_t value = 0;
        while (bits-- > 0)
            value = value << 1 | ReadBit();
        return value;
    }
    int32_t ReadSigned(int bits) { return static_cast<int32_t>(Read(bits) << (32 - bits)) >> (32 - bits); }

    // These start at the next whole byte.

    std::span<const uint8_t> Rest() const { return m_data.subspan(std::min((m_position + 7) / 8, m_data.size())); }
    /// Fewer at the end of the data.
    std::span<const uint8_t> ReadBytes(uint64_t count) {
        const std::span<const uint8_t> bytes = Rest().first(std::min<uint64_t>(count, Rest().size()));
        m_position = ((m_position + 7) / 8 + bytes.size()) * 8;
        return bytes;
    }
    void SkipToNextByte() { ReadBytes(0); }

private:
    std::span<const uint8_t> m_data;
    size_t m_position = 0;
};

/// A word of flags, taken from its lowest bit upward.
class Flags {
public:
    explicit Flags(uint32_t word) : m_rest(word) {}

    unsigned Take(int bits = 1) {
        const unsigned value = m_rest & ((1 << bits) - 1);
        m_rest >>= bits;
        return value;
    }

private:
    uint32_t m_rest;
};

}  // namespace vnx::Filters::JBIG2
