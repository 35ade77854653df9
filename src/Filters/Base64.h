#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vnx::Filters {

/// A negative `line_length` gives one unbroken line.
std::string EncodeBase64(std::span<const uint8_t> bytes, int line_length = -1);
/// As far as the text is sound: see `Base64Decode`.
std::vector<uint8_t> DecodeBase64(std::string_view text);

}  // namespace vnx::Filters
