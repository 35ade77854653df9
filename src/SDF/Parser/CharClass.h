#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "Common/Ascii.h"

// The classes of bytes in PDF syntax.
namespace vnx::SDF::CharClass {

enum Flag : uint8_t { e_white_space = 1, e_ends_token = 2, e_plain = 4, e_delimiter = 8 };

inline constexpr std::array<uint8_t, 256> e_flags = [] {
    std::array<uint8_t, 256> flags{};
    for (int c = '!'; c <= '~'; ++c)
        flags[c] = e_plain;
    for (const int c : {0, 9, 10, 12, 13, 32})
        flags[c] = e_white_space | e_ends_token;
    for (const char c : std::string_view("()/<>[]{}"))
        flags[c] = e_delimiter | e_ends_token;
    flags['%'] = e_ends_token;
    flags['#'] = 0;
    return flags;
}();

constexpr bool IsWhiteSpace(uint8_t c) { return e_flags[c] & e_white_space; }
constexpr bool EndsToken(uint8_t c) { return e_flags[c] & e_ends_token; }
constexpr bool IsDelimiter(uint8_t c) { return e_flags[c] & e_delimiter; }
/// Needs no escape in a name.
constexpr bool IsPlain(uint8_t c) { return e_flags[c] & e_plain; }
using Ascii::IsDigit;
constexpr bool IsEol(int c) { return c == '\r' || c == '\n'; }

/// -1 for anything but a hexadecimal digit.
constexpr int HexValue(int c) {
    if (IsDigit(c))
        return c - '0';
    const int lower = c | 0x20;
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

}  // namespace vnx::SDF::CharClass
