#pragma once

#include <string>
#include <string_view>

namespace vnx::ICU {

/// For fonts that draw one character after the other: Indic vowel signs that are written in front of their letter, as
/// in "कि", come before it. Those that stand on both sides of it become two.
std::u16string PutVowelSignsInFront(std::u16string_view text);

/// An Indic vowel sign that takes room beside its letter.
bool IsVowelSign(char16_t unit);

}  // namespace vnx::ICU
