#include "DotNet/Bridges.h"

#include "Common/TextEncodings.h"

namespace vnx::DotNet {

std::string ToWindows1252(const UString& text) {
    std::string bytes;
    for (const char16_t unit : text) {
        int code = unit < 0x80 ? unit : 0x80;
        while (code < 0x100 && unit >= 0x80 && Uni::Win1252_to_CodePoint(static_cast<uint8_t>(code)) != unit)
            ++code;
        bytes += code < 0x100 ? static_cast<char>(code) : '?';
    }
    return bytes;
}

}  // namespace vnx::DotNet
