#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "Common/Export.h"

namespace vnx::Common {

/// Room for any text of DoubleToAscii.
inline constexpr size_t e_number_text_size = 64;

/// How many significant digits to write. With all of them, the text reads back as the same number.
enum Digits { e_six_digits = 6, e_nine_digits = 9, e_all_digits = 17 };

/// A number as PDF files carry it, whatever the locale: whole numbers exactly, others with so many digits and at least
/// three decimals, never an exponent; "0.0" for what is too large, too small or no number.
VNX_API std::string DoubleToAscii(double value, Digits digits = e_six_digits);
/// Returns the zero-terminated text, which lies in `buffer`, or null when it doesn't fit.
VNX_API char* DoubleToAscii(double value, char* buffer, size_t length);

/// As "%g" writes it in the "C" locale: with so many significant digits at most, and an exponent where that is shorter.
std::string FormatGeneral(double value, int digits = 6);

/// With exactly so many decimals.
std::string FormatFixed(double value, int decimals);

/// Reads the PDF number at the start of `text`. True when that was the whole text; `value` is set either way.
VNX_API bool AsciiToDouble(const char* text, double& value);

/// Takes the number at the start of `text`, with the blanks before it, as markup writes numbers: a sign and an exponent
/// are allowed, the locale doesn't matter, and what isn't finite is 0. None, and `text` as it was, when there is none.
std::optional<double> TakeNumber(std::string_view& text);
/// 0 when the text doesn't begin with a number.
inline double ToNumber(std::string_view text) { return TakeNumber(text).value_or(0); }

}  // namespace vnx::Common
