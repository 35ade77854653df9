#pragma once

#include <string>

namespace vnx::ICU {

/// Whether it only steers how others are shown: soft hyphens, joiners, marks of direction.
bool IsInvisible(char16_t unit);

/// The letter with that accent, which is a character of its own such as "´" or "¨". 0 when there is no such letter.
char16_t JoinAccent(char16_t accent, char16_t letter);

/// Appends a unit of UTF-16 in the form in which texts are compared, however they were typed: an accent joins the
/// letter before it, joined Arabic letters and wide digits are plain ones, and invisible characters but soft hyphens
/// are left out. With `ignores_case`, so is case: "ß" is "ss", and the four letters I of Turkish are one.
void AppendFolded(std::u16string& text, char16_t unit, bool ignores_case);

}  // namespace vnx::ICU
