#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

namespace vnx::ICU {

/// Where a line may end inside a word of a language that writes no blanks between words, or is broken between any two
/// characters, as Thai and Chinese: how much of the text stands before each such place.
std::vector<size_t> FindLineBreaks(std::u16string_view word);

/// The places that count are for the caller to say, by what stands before and after them.
std::vector<size_t> FindLineBreaks(std::u16string_view text, bool (*counts)(char16_t before, char16_t after));

}  // namespace vnx::ICU
