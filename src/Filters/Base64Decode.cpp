/*
 * Turns Base64 text into bytes, a buffer at a time. Process draws digits through NextDigit,
 * appends the six bits of each to m_bits and delivers a byte as soon as eight are there. Leftover
 * bits stay in the members, so a group of four digits may straddle two calls.
 */
#include "Filters/Base64Decode.h"

#include <string_view>

namespace vnx::Filters {
namespace {

constexpr int e_no_base64_digit = -1;

int ValueOf(int character) {
    constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    if (character >= 'A' && character <= 'Z')
        return character - 'A';
    if (character >= 'a' && character <= 'z')
        return character - 'a' + 26;
    // The search starts behind the letters, so '0' gives 52 and '/' gives 63. A negative character
    // marks the end of the data and must not reach the cast, which could turn it into a digit.
    const size_t index = character < 0 ? alphabet.npos : alphabet.find(static_cast<char>(character), 52);
    return index == alphabet.npos ? e_no_base64_digit : static_cast<int>(index);
}

}  // namespace

int Base64Decode::NextDigit() {
    int character = m_source.Get();
    while (character == ' ' || (character >= '\t' && character <= '\r'))
        character = m_source.Get();
    return ValueOf(character);
}

size_t Base64Decode::Process() {
    const std::span<uint8_t> out = Buffer();
    size_t size = 0;
    while (!m_is_finished && size < out.size()) {
        const int digit = NextDigit();
        m_is_finished = digit == e_no_base64_digit;
        if (m_is_finished)
            break;
        // Delivered bits are not cleared, they just move up and out. "TW" gives 19 << 6 | 22 =
        // 1238 with 12 bits; 1238 >> 4 = 77 is delivered, and 4 bits wait.
        m_bits = m_bits << 6 | static_cast<uint32_t>(digit);
        m_bit_count += 6;
        if (m_bit_count >= 8) {
            m_bit_count -= 8;
            out[size++] = static_cast<uint8_t>(m_bits >> m_bit_count);
        }
    }
    return size;
}

}  // namespace vnx::Filters
