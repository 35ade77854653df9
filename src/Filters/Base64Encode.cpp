/*
 * Writes bytes as Base64 text. Encode gathers three bytes in m_group before WriteGroup turns them
 * into four characters, and EndStream writes a shorter last group with its padding.
 */
#include "Filters/Base64Encode.h"

namespace vnx::Filters {

size_t Base64Encode::Process() {
    WritingFilter::Process();
    return Buffer().size();
}

void Base64Encode::WriteGroup() {
    constexpr const char* alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    // A group of n bytes needs n + 1 characters: the single byte 0x4D gives "TQ==".
    for (int i = 0; i < 4; ++i)
        m_destination.WriteUChar(i <= m_group_size ? alphabet[m_group >> (18 - 6 * i) & 63] : '=');
    m_group = m_group_size = 0;
}

void Base64Encode::Encode(std::span<const uint8_t> data) {
    for (const uint32_t byte : data) {
        m_group |= byte << (16 - 8 * m_group_size);
        if (++m_group_size < 3)
            continue;
        WriteGroup();
        // Lines break only between groups, so a length of 10 gives lines of 12 characters.
        if (m_line_length >= 0 && (m_column += 4) >= m_line_length) {
            m_destination.WriteUChar('\n');
            m_column = 0;
        }
    }
}

void Base64Encode::EndStream() {
    if (m_group_size > 0)
        WriteGroup();
}

}  // namespace vnx::Filters
