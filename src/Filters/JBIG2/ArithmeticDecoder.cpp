#include "Filters/JBIG2/ArithmeticDecoder.h"

namespace vnx::Filters::JBIG2 {

ArithmeticDecoder::ArithmeticDecoder(std::span<const uint8_t> data) : m_data(data), m_code(ByteAt(0) << 16) {
    TakeByte();
    m_code <<= 7;
    m_bit_count -= 7;
}

std::optional<int64_t> ArithmeticDecoder::DecodeNumber(NumberContexts& contexts) {
    unsigned history = 1;
    const auto next_bit = [&] {
        const unsigned bit = DecodeBit(contexts[history]);
        history = history < 256 ? history << 1 | bit : 256 | (history << 1 & 255) | bit;
        return bit;
    };

    const bool is_negative = next_bit();
    const NumberRange* range = number_ranges;
    while (range + 1 < std::end(number_ranges) && next_bit())
        ++range;
    int64_t magnitude = 0;
    for (int i = 0; i < range->bits; ++i)
        magnitude = magnitude << 1 | next_bit();
    magnitude += range->first;

    if (is_negative && magnitude == 0)
        return std::nullopt;
    return is_negative ? -magnitude : magnitude;
}

uint32_t ArithmeticDecoder::DecodeSymbolID(Contexts& contexts, int bits) {
    uint32_t history = 1;
    for (int i = 0; i < bits; ++i)
        history = history << 1 | DecodeBit(contexts[history]);
    return history - (1 << bits);
}

}  // namespace vnx::Filters::JBIG2
