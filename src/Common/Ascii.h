#pragma once

#include <algorithm>
#include <string>
#include <string_view>

/// Letters and digits of ASCII, whatever the locale. All other bytes and units are neither, and have no case.
namespace vnx::Ascii {

constexpr bool IsDigit(int c) { return c >= '0' && c <= '9'; }
constexpr bool IsUpper(int c) { return c >= 'A' && c <= 'Z'; }
constexpr bool IsLetter(int c) { return IsUpper(c) || (c >= 'a' && c <= 'z'); }
constexpr bool IsLetterOrDigit(int c) { return IsLetter(c) || IsDigit(c); }

template <class Char>
constexpr Char ToLower(Char c) {
    return IsUpper(c) ? static_cast<Char>(c - 'A' + 'a') : c;
}

inline std::string ToLowerCase(std::string_view text) {
    std::string lower(text);
    std::ranges::transform(lower, lower.begin(), ToLower<char>);
    return lower;
}

constexpr bool EqualsIgnoringCase(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, {}, ToLower<char>, ToLower<char>);
}

}  // namespace vnx::Ascii
