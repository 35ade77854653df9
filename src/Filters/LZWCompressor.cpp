#include "Filters/LZWCompressor.h"

#include <algorithm>

#include "Filters/MatchLength.h"

namespace vnx::Filters {
namespace {

constexpr uint32_t e_clear = 256, e_end = 257, e_first_phrase = 258, e_phrase_limit = 4094;
constexpr unsigned e_least_width = 9, e_most_width = 12;

}  // namespace

std::span<const uint8_t> LZWCompressor::Compress(std::span<const uint8_t> data) {
    m_output.resize(data.size() * 3 / 2 + data.size() / 1000 + 16);  // enough for the longest code for each byte
    m_output_size = m_pending_count = 0;
    m_code_width = e_least_width;
    WriteCode(e_clear);
    ForgetPhrases();

    const uint8_t *next = data.data(), *const end = next + data.size(), *run_end = next;
    while (next < end) {
        const uint8_t byte = *next;
        if (next >= run_end)
            run_end = next + 1 + MatchLength(next + 1, 1, end);
        std::vector<uint16_t>& runs = m_runs[byte];
        const size_t run_length = std::min<size_t>(run_end - next, runs.size() + 1);
        next += run_length;
        uint32_t code = run_length == 1 ? byte : runs[run_length - 2];

        if (next < run_end) {
            runs.push_back(m_next_phrase);
        } else {
            for (; next < end; ++next) {
                uint32_t& phrase = FindPhrase(code, *next);
                if (!phrase) {
                    phrase = (code << 8 | *next) << e_most_width | m_next_phrase;
                    break;
                }
                code = phrase & ((1 << e_most_width) - 1);
            }
        }
        WriteCode(code);

        if (++m_next_phrase == e_phrase_limit) {
            WriteCode(e_clear);
            ForgetPhrases();
        } else if (m_next_phrase == 1u << m_code_width) {
            ++m_code_width;
        }
    }
    WriteCode(e_end);
    if (m_pending_count > 0)
        m_output[m_output_size++] = m_pending_bits << (8 - m_pending_count);
    return {m_output.data(), m_output_size};
}

/// Where the phrase is, or would be.
uint32_t& LZWCompressor::FindPhrase(uint32_t beginning, uint8_t last) {
    const uint32_t key = beginning << 8 | last;
    size_t slot = beginning ^ last << (e_slot_bits - 8);
    while (m_phrases[slot] && m_phrases[slot] >> e_most_width != key)
        slot = (slot + 1) % m_phrases.size();
    return m_phrases[slot];
}

void LZWCompressor::ForgetPhrases() {
    m_phrases.fill(0);
    for (std::vector<uint16_t>& runs : m_runs)
        runs.clear();
    m_next_phrase = e_first_phrase;
    m_code_width = e_least_width;
}

void LZWCompressor::WriteCode(uint32_t code) {
    m_pending_bits = m_pending_bits << m_code_width | code;
    for (m_pending_count += m_code_width; m_pending_count >= 8; m_pending_count -= 8)
        m_output[m_output_size++] = m_pending_bits >> (m_pending_count - 8);
}

}  // namespace vnx::Filters
