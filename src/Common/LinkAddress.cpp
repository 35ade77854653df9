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

}  // namespace vnx::Common
