#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace vnx::Common {

/// Turns samples of one bit into bytes, eight at a time. Once built, any number of threads may use it.
class BitExpansionTable {
public:
    constexpr BitExpansionTable(uint8_t one_value, uint8_t zero_value) {
        for (size_t byte = 0; byte < m_patterns.size(); ++byte)
            for (size_t k = 0; k < 8; ++k)
                m_patterns[byte][k] = byte & 0x80 >> k ? one_value : zero_value;
    }

    /// Writes exactly `count` bytes.
    void Expand(const uint8_t* bits, size_t count, uint8_t* out) const {
        for (; count >= 8; count -= 8, out += 8)
            std::memcpy(out, m_patterns[*bits++].data(), 8);
        if (count > 0)
            std::memcpy(out, m_patterns[*bits].data(), count);
    }

private:
    std::array<std::array<uint8_t, 8>, 256> m_patterns{};
};

}  // namespace vnx::Common
