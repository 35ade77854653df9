#include "Filters/ASCII85Encode.h"

namespace vnx::Filters {

void ASCII85Encode::Put(char character) {
    m_destination.WriteUChar(character);
    if (m_column++ >= m_line_width) {
        m_destination.WriteUChar('\n');
        m_column = 0;
    }
}

void ASCII85Encode::WriteDigits(int count) {
    uint32_t weight = 85 * 85 * 85 * 85;
    for (int i = 0; i < count; ++i, weight /= 85)
        Put(static_cast<char>('!' + m_group / weight % 85));
}

void ASCII85Encode::Encode(std::span<const uint8_t> data) {
    for (const uint32_t byte : data) {
        m_group |= byte << (24 - 8 * m_group_size);
        if (++m_group_size < 4)
            continue;
        if (m_group == 0)
            Put('z');
        else
            WriteDigits(5);
        m_group = m_group_size = 0;
    }
}

void ASCII85Encode::EndStream() {
    if (m_group_size > 0)
        WriteDigits(m_group_size + 1);
    if (m_column + 2 > m_line_width)
        m_destination.WriteUChar('\n');
    m_destination.WriteString("~>");
}

}  // namespace vnx::Filters
