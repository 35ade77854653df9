#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

namespace vnx::ICU {

/// Where a line may end inside a word of a language that writes no blanks between words, or is broken between any two
/// characters, as Thai and Chinese: how much of the text stands before each such place.
std::vector<size_t> FindLineBreaks(std::u16string_view word);

}  // namespace vnx::ICU
