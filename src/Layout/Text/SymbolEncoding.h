#pragma once

#include <cstdint>
#include <optional>

namespace vnx::Layout {

/// The code of a character in fonts that have only the Symbol encoding, also for its private-use alias U+F000 + code.
std::optional<uint8_t> GetSymbolCode(char32_t character);

}  // namespace vnx::Layout
