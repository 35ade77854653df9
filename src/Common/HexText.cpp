#include "Common/HexText.h"

namespace vnx::Common {

std::string ToHex(ByteSpan bytes) {
    constexpr const char* digits = "0123456789ABCDEF";
    std::string text;
    for (const uint8_t byte : bytes)
        text += {digits[byte >> 4], digits[byte & 15]};
    return text;
}

}  // namespace vnx::Common
