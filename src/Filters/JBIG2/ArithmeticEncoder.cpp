#include "Filters/JBIG2/ArithmeticEncoder.h"

#include <algorithm>
#include <cstdlib>

namespace vnx::Filters {
namespace {

/// Table E.1. A context holds the index of its state, and in its lowest bit the more probable decision.
constexpr struct {
    uint16_t probability;
    uint8_t after_expected, after_surprise, surprise_switches;
} states[] = {
  // clang-format off
    {0x5601,  1,  1, 1}, {0x3401,  2,  6, 0}, {0x1801,  3,  9, 0}, {0x0AC1,  4, 12, 0}, {0x0521,  5, 29, 0},
    {0x0221, 38, 33, 0}, {0x5601,  7,  6, 1}, {0x5401,  8, 14, 0}, {0x4801,  9, 14, 0}, {0x3801, 10, 14, 0},
    {0x3001, 11, 17, 0}, {0x2401, 12, 18, 0}, {0x1C01, 13, 20, 0}, {0x1601, 29, 21, 0}, {0x5601, 15, 14, 1},
    {0x5401, 16, 14, 0}, {0x5101, 17, 15, 0}, {0x4801, 18, 16, 0}, {0x3801, 19, 17, 0}, {0x3401, 20, 18, 0},
    {0x3001, 21, 19, 0}, {0x2801, 22, 19, 0}, {0x2401, 23, 20, 0}, {0x2201, 24, 21, 0}, {0x1C01, 25, 22, 0},
    {0x1801, 26, 23, 0}, {0x1601, 27, 24, 0}, {0x1401, 28, 25, 0}, {0x1201, 29, 26, 0}, {0x1101, 30, 27, 0},
    {0x0AC1, 31, 28, 0}, {0x09C1, 32, 29, 0}, {0x08A1, 33, 30, 0}, {0x0521, 34, 31, 0}, {0x0441, 35, 32, 0},
    {0x02A1, 36, 33, 0}, {0x0221, 37, 34, 0}, {0x0141, 38, 35, 0}, {0x0111, 39, 36, 0}, {0x0085, 40, 37, 0},
    {0x0049, 41, 38, 0}, {0x0025, 42, 39, 0}, {0x0015, 43, 40, 0}, {0x0009, 44, 41, 0}, {0x0005, 45, 42, 0},
    {0x0001, 45, 43, 0}, {0x5601, 46, 46, 0},
  // clang-format on
};

/// Table A.1: so many ones, and a zero unless it is the last, announce each range of magnitudes.
constexpr struct {
    uint32_t least;
    int width;
} ranges[] = {
    {0,    2 },
    {4,    4 },
    {20,   6 },
    {84,   8 },
    {340,  12},
    {4436, 32},
};

}  // namespace

inline void ArithmeticEncoder::Encode(Context& context, int bit) {
    const auto& state = states[context >> 1];
    const int expected = context & 1;
    m_interval -= state.probability;
    if (bit == expected && (m_interval & 0x8000)) {
        m_code += state.probability;
        return;
    }
    if ((bit == expected) == (m_interval < state.probability))  // the expected decision always gets the larger part
        m_interval = state.probability;
    else
        m_code += state.probability;
    context = bit == expected ? state.after_expected << 1 | expected
                              : state.after_surprise << 1 | (expected ^ state.surprise_switches);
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
    for (; range + 1 < std::size(ranges) && magnitude >= ranges[range + 1].least; ++range)
        put(1);
    if (range + 1 < std::size(ranges))
        put(0);
    for (int bit = ranges[range].width; bit-- > 0;)
        put((magnitude - ranges[range].least) >> bit & 1);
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
