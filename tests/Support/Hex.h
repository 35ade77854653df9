/*
 * Converts between bytes and hexadecimal text, two digits a byte with the high half first.
 */
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vnx::Test {

/// In lower case.
inline std::string ToHex(std::span<const uint8_t> bytes) {
    std::string text;
    for (const uint8_t byte : bytes)
        text += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    return text;
}

// An odd last digit becomes a byte of its own: "abc" gives 0xab, 0x0c.
inline std::vector<uint8_t> FromHex(const std::string& text) {
    std::vector<uint8_t> bytes;
    for (size_t i = 0; i < text.size(); i += 2)
        bytes.push_back(static_cast<uint8_t>(std::stoi(text.substr(i, 2), nullptr, 16)));
    return bytes;
}

}  // namespace vnx::Test
