#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace vnx::Filters {

/// The LZW compression of TIFF, which is also that of PDF. Drawn pages mostly consist of runs of one byte: it leaps
/// over them, and the rest of its table fits into the fastest cache.
class LZWCompressor {
public:
    /// Compresses data by itself, without regard to earlier calls. The result is good until the next one.
    std::span<const uint8_t> Compress(std::span<const uint8_t> data);

private:
    static constexpr unsigned e_slot_bits = 13;

    uint32_t& FindPhrase(uint32_t beginning, uint8_t last);
    void WriteCode(uint32_t code);
    void ForgetPhrases();

    /// By hash: a phrase, as the code of its beginning and its last byte, above its own code. 0 where there is none.
    std::array<uint32_t, 1 << e_slot_bits> m_phrases{};
    /// By byte: the codes of its runs, from two bytes on.
    std::array<std::vector<uint16_t>, 256> m_runs;
    uint32_t m_next_phrase = 0;

    std::vector<uint8_t> m_output;
    size_t m_output_size = 0;
    uint32_t m_pending_bits = 0;
    unsigned m_pending_count = 0;
    unsigned m_code_width = 0;
};

}  // namespace vnx::Filters
