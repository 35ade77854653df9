#include "Common/LinkAddress.h"

#include <algorithm>

#include "Common/Ascii.h"

namespace vnx::Common {

bool IsSafeLinkAddress(std::string_view address) {
    // Browsers drop blanks and control characters too, some even within the scheme.
    std::string scheme;
    for (const char c : address.substr(0, address.find(':')))
        if (static_cast<uint8_t>(c) > ' ' && c != '\x7F')
            scheme += Ascii::ToLower(c);
    static constexpr std::string_view safe[] = {"http", "https", "ftp", "file", "mailto"};
    return address.find(':') != address.npos && std::ranges::count(safe, scheme) > 0;
}

std::string EncodeLinkAddress(std::string_view address) {
    static constexpr std::string_view marks = "-._~:/?#[]@!$&'()*+,;=", digits = "0123456789ABCDEFabcdef";
    const auto is_hex = [&](size_t i) { return i < address.size() && digits.find(address[i]) != digits.npos; };
    std::string encoded;
    for (size_t i = 0; i < address.size(); ++i) {
        const auto byte = static_cast<uint8_t>(address[i]);
        if (Ascii::IsLetterOrDigit(byte) || marks.find(address[i]) != marks.npos ||
            (byte == '%' && is_hex(i + 1) && is_hex(i + 2)))
            encoded += address[i];
        else
            encoded += {'%', digits[byte >> 4], digits[byte & 15]};
    }
    return encoded;
}

}  // namespace vnx::Common
