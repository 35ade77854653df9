#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "Common/UString.h"

namespace vnx::ICU {

/// Whether it belongs to Hebrew, Arabic or another script that is read from the right.
bool IsRightToLeft(char16_t unit);

/// Whether it is a digit, or a letter of a script that is read from the left, or a mark on one.
bool IsLeftToRight(char16_t unit);

/// Whether half of the letters are Hebrew or Arabic ones. Digits, blanks and signs don't count.
bool IsMostlyRightToLeft(std::u16string_view text);

/// An accent, or a vowel sign above or below its letter, as they are from Hebrew to Mongolian. Arrows over symbols are
/// none: they are drawn first, and so begin their word.
bool IsMark(char16_t unit);

/// Turns a line from the order in which it is painted, left to right, into the order in which it is read, and brackets
/// from what they look like into what they mean. A piece of a line from the right may have no letter that tells.
UString TransformInverseBidi(const UString& visual, bool is_right_to_left = false);
/// The other way round. Brackets in right-to-left text are mirrored. Its marks come before their letters, as fonts draw
/// them, or stay behind them for whoever shapes the two as one.
enum class Marks { e_first, e_last };
UString TransformBidi(const UString& logical, bool is_right_to_left, Marks marks = Marks::e_first);
/// Which unit of the text stands at each place of that painted line.
std::vector<int32_t> FindVisualOrder(const UString& logical, bool is_right_to_left);

}  // namespace vnx::ICU
