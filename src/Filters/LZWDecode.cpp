#include "Filters/LZWDecode.h"

namespace vnx::Filters {
namespace {

constexpr int e_clear_table = 256;
constexpr int e_end_of_data = 257;
constexpr int e_first_entry = 258;

}  // namespace

LZWDecode::LZWDecode(std::unique_ptr<Filter> source, int early_change)
    : ReadingFilter(std::move(source), 2 * e_default_size), m_early_change(early_change != 0) {
    for (int byte = 0; byte < 256; ++byte)
        m_table[byte] = {0, 1, static_cast<uint8_t>(byte), static_cast<uint8_t>(byte)};
    ResetTable();
}

void LZWDecode::ResetTable() {
    m_next_code = e_first_entry;
    m_code_width = 9;
    m_previous_code = -1;
}

inline int LZWDecode::ReadCode() {
    for (; m_bit_count < m_code_width; m_bit_count += 8) {
        const int byte = m_source.Get();
        if (byte < 0)
            return e_end_of_data;
        m_bits = m_bits << 8 | byte;
    }
    m_bit_count -= m_code_width;
    return m_bits >> m_bit_count & ((1 << m_code_width) - 1);
}

inline void LZWDecode::AddEntry(uint8_t last) {
    const Entry& prefix = m_table[m_previous_code];
    m_table[m_next_code++] = {static_cast<uint16_t>(m_previous_code), static_cast<uint16_t>(prefix.length + 1),
                              prefix.first, last};
    if (m_next_code + m_early_change == 1 << m_code_width && m_code_width < 12)
        ++m_code_width;
}

size_t LZWDecode::Process() {
    const std::span<uint8_t> out = Buffer();
    size_t size = 0;
    while (!m_is_finished && size + e_table_size <= out.size()) {  // no string is longer than the table
        const int code = ReadCode();
        if (code == e_clear_table || m_next_code == e_table_size)
            ResetTable();
        if (code == e_clear_table)
            continue;
        const bool is_fresh = m_previous_code < 0;
        m_is_finished = code == e_end_of_data || code > m_next_code || (code == m_next_code && is_fresh);
        if (m_is_finished)
            break;

        if (!is_fresh)
            AddEntry(m_table[code == m_next_code ? m_previous_code : code].first);
        m_previous_code = code;

        const Entry* entry = &m_table[code];
        const size_t start = size;
        size += entry->length;
        for (size_t i = size; i > start; entry = &m_table[entry->prefix])
            out[--i] = entry->last;
    }
    return size;
}

}  // namespace vnx::Filters
