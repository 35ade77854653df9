#include "Filters/ASCII85Decode.h"

#include <algorithm>

namespace vnx::Filters {
namespace {

constexpr size_t e_group_size = 4;
constexpr size_t e_group_digits = 5;

void StoreGroup(uint32_t value, uint8_t* out) {
    for (size_t i = 0; i < e_group_size; ++i)
        out[i] = static_cast<uint8_t>(value >> (24 - 8 * i));
}

/// Decodes the next five characters if all are digits, as they are except at the end of a line.
bool DecodePlainGroup(std::span<const uint8_t> text, uint8_t* out) {
    if (text.size() < e_group_digits)
        return false;
    uint32_t value = 0;
    bool are_digits = true;
    for (size_t i = 0; i < e_group_digits; ++i) {
        const uint32_t digit = text[i] - '!';
        are_digits &= digit < 85;
        value = value * 85 + digit;
    }
    StoreGroup(value, out);
    return are_digits;
}

}  // namespace

/// The next that is no white space; -1 at the end of the data.
int ASCII85Decode::NextCharacter() {
    int c = m_source.Get();
    while (c == 0 || c == '\t' || c == '\n' || c == '\f' || c == '\r' || c == ' ')
        c = m_source.Get();
    m_is_finished = c == '~' || c < 0;
    if (m_is_finished && m_source.Peek() == '>')
        m_source.Get();
    return m_is_finished ? -1 : c;
}

size_t ASCII85Decode::DecodeGroup(uint8_t* out) {
    uint32_t value = 0;
    size_t digits = 0;
    for (int c; digits < e_group_digits && (c = NextCharacter()) >= 0; ++digits) {
        if (c == 'z' && digits == 0) {
            StoreGroup(0, out);
            return e_group_size;
        }
        value = value * 85 + (c - '!');
    }
    for (size_t missing = digits; missing < e_group_digits; ++missing)
        value = value * 85 + 84;
    StoreGroup(value, out);
    return std::max<size_t>(digits, 1) - 1;
}

size_t ASCII85Decode::Process() {
    const std::span<uint8_t> out = Buffer();
    size_t size = 0;
    while (!m_is_finished && size + e_group_size <= out.size()) {
        if (DecodePlainGroup(m_source.Window(), &out[size])) {
            m_source.Advance(e_group_digits);
            size += e_group_size;
        } else {
            size += DecodeGroup(&out[size]);
        }
    }
    return size;
}

}  // namespace vnx::Filters
