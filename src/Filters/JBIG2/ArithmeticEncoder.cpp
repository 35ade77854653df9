#include "Filters/JBIG2/ArithmeticEncoder.h"

#include <algorithm>
#include <cstdlib>

#include "Filters/JBIG2/ProbabilityStates.h"

namespace vnx::Filters {

using JBIG2::number_ranges;

inline void ArithmeticEncoder::Encode(Context& context, int bit) {
    const auto& state = JBIG2::probability_states[context >> 1];
    const int expected = context & 1;
    m_interval -= state.estimate;
    if (bit == expected && (m_interval & 0x8000)) {
        m_code += state.estimate;
        return;
    }
    if ((bit == expected) == (m_interval < state.estimate))  // the expected decision always gets the larger part
        m_interval = state.estimate;
    else
        m_code += state.estimate;
    context = bit == expected ? state.after_more_probable << 1 | expected
                              : state.after_less_probable << 1 | (expected ^ state.switches);
    do {
        m_interval <<= 1;
        m_code <<= 1;
        if (--m_free_bits == 0)
            PutByte();
    } while (!(m_interval & 0x8000));
}

/// After a byte 0xFF, one bit is left clear to catch a carry.
void ArithmeticEncoder::PutByte() {
    constexpr uint32_t e_carry = 1 << 27;
    if (m_bytes.back() != 0xFF && m_code >= e_carry) {
        ++m_bytes.back();
        m_code -= e_carry;
    }
    m_free_bits = m_bytes.back() == 0xFF ? 7 : 8;
    const int shift = 27 - m_free_bits;
    m_bytes.push_back(static_cast<uint8_t>(m_code >> shift));
    m_code &= (1u << shift) - 1;
}

std::vector<uint8_t> ArithmeticEncoder::Finish() {
    const uint32_t end = m_code + m_interval;
    m_code |= 0xFFFF;
    if (m_code >= end)
        m_code -= 0x8000;
    for (int i = 0; i < 2; ++i) {
        m_code <<= m_free_bits;
        PutByte();
    }
    if (m_bytes.back() != 0xFF)
        m_bytes.push_back(0xFF);
    m_bytes.push_back(0xAC);
    return {m_bytes.begin() + 1, m_bytes.end()};
}

void ArithmeticEncoder::EncodeNumber(NumberContexts& contexts, int32_t value) {
    EncodeMagnitude(contexts, value < 0, std::abs(value));
}

void ArithmeticEncoder::EncodeMagnitude(NumberContexts& contexts, bool is_negative, uint32_t magnitude) {
    uint32_t history = 1;
    const auto put = [&](int bit) {
        Encode(contexts[history], bit);
        history = history < 256 ? history << 1 | bit : ((history << 1 | bit) & 511) | 256;
    };
    put(is_negative);
    size_t range = 0;
    for (; range + 1 < std::size(number_ranges) && magnitude >= number_ranges[range + 1].first; ++range)
        put(1);
    if (range + 1 < std::size(number_ranges))
        put(0);
    for (int bit = number_ranges[range].bits; bit-- > 0;)
        put((magnitude - number_ranges[range].first) >> bit & 1);
}

void ArithmeticEncoder::EncodeSymbolID(std::vector<Context>& contexts, int width, uint32_t id) {
    for (int bit = width; bit-- > 0;)
        Encode(contexts[(id | 1u << width) >> (bit + 1)], id >> bit & 1);
}

void ArithmeticEncoder::EncodeBitmap(const BilevelImage& bitmap) {
    constexpr int e_look_ahead = 3;
    m_pixel_contexts.resize(1 << 16);
    std::vector<uint8_t> two_above(bitmap.width + e_look_ahead), above(two_above.size());
    for (int y = 0; y < bitmap.height; ++y) {
        // The context is five pixels of the row two above, seven of the row above, and the four to the left.
        uint32_t far = two_above[0] << 1 | two_above[1], near = above[0] << 2 | above[1] << 1 | above[2], left = 0;
        const uint8_t* row = bitmap.Row(y);
        for (int x = 0; x < bitmap.width; ++x) {
            far = (far << 1 | two_above[x + 2]) & 0x1F;
            near = (near << 1 | above[x + 3]) & 0x7F;
            Encode(m_pixel_contexts[far << 11 | near << 4 | left], row[x]);
            left = (left << 1 | row[x]) & 0xF;
        }
        two_above.swap(above);
        std::copy_n(row, bitmap.width, above.begin());
    }
}

}  // namespace vnx::Filters
