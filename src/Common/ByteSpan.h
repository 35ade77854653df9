#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace vnx::Common {

using ByteSpan = std::span<const uint8_t>;

inline ByteSpan AsBytes(std::string_view text) { return {reinterpret_cast<const uint8_t*>(text.data()), text.size()}; }
inline std::string_view AsText(ByteSpan bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }
inline std::string ToStdString(ByteSpan bytes) { return std::string(AsText(bytes)); }

/// The offset of the first occurrence, or -1. An empty needle is never found.
inline ptrdiff_t Find(ByteSpan bytes, ByteSpan needle) {
    return needle.empty() ? -1 : static_cast<ptrdiff_t>(AsText(bytes).find(AsText(needle)));
}
inline ptrdiff_t Find(ByteSpan bytes, uint8_t byte) { return Find(bytes, ByteSpan(&byte, 1)); }

}  // namespace vnx::Common
