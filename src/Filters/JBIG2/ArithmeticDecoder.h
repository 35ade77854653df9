#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "Filters/JBIG2/ProbabilityStates.h"

namespace vnx::Filters::JBIG2 {

/// What has been learnt about one kind of decision: twice its state, plus its more probable value. It starts as 0.
using Context = uint8_t;
using Contexts = std::vector<Context>;
using NumberContexts = std::array<Context, 512>;

/// Annex E. It never fails and never ends.
class ArithmeticDecoder {
public:
    explicit ArithmeticDecoder(std::span<const uint8_t> data);

    unsigned DecodeBit(Context& context) {
        const ProbabilityState& state = probability_states[context >> 1];
        const uint32_t estimate = state.estimate, probable = context & 1;
        m_interval -= estimate;
        bool is_probable = m_interval < estimate;  // the larger part of the interval is the more probable value's
        if (m_code < estimate << 16) {
            m_interval = estimate;
        } else {
            m_code -= estimate << 16;
            if (m_interval >= e_half) [[likely]]
                return probable;
            is_probable = !is_probable;
        }
        context = is_probable ? state.after_more_probable << 1 | probable
                              : state.after_less_probable << 1 | (probable ^ state.switches);
        Renormalize();
        return probable ^ !is_probable;
    }

    /// Decodes eight decisions at once if all are 0 and nothing is learnt from them, as in blank paper.
    bool SkipEightZeros(Context context) {
        const uint32_t estimate = 8 * probability_states[context >> 1].estimate;
        if ((context & 1) || m_interval < e_half + estimate || m_code >> 16 < estimate)
            return false;
        m_interval -= estimate;
        m_code -= estimate << 16;
        return true;
    }

    /// None for "out of band", which ends a list.
    std::optional<int64_t> DecodeNumber(NumberContexts& contexts);
    /// `contexts` has `1 << bits` entries.
    uint32_t DecodeSymbolID(Contexts& contexts, int bits);

private:
    static constexpr uint32_t e_half = 0x8000;

    unsigned ByteAt(size_t index) const { return index < m_data.size() ? m_data[index] : 0xFF; }

    /// After 0xFF a byte has only seven bits, or is a marker that ends the data.
    void TakeByte() {
        const bool follows_ff = ByteAt(m_index) == 0xFF, is_marker = follows_ff && ByteAt(m_index + 1) > 0x8F;
        m_code += is_marker ? 0xFF00 : ByteAt(++m_index) << (8 + follows_ff);
        m_bit_count = follows_ff && !is_marker ? 7 : 8;
    }

    void Renormalize() {
        do {
            if (m_bit_count == 0)
                TakeByte();
            m_interval <<= 1;
            m_code <<= 1;
            --m_bit_count;
        } while (m_interval < e_half);
    }

    std::span<const uint8_t> m_data;
    size_t m_index = 0;
    uint32_t m_code;
    uint32_t m_interval = e_half;
    int m_bit_count = 0;
};

}  // namespace vnx::Filters::JBIG2
