#pragma once

#include <string>
#include <string_view>

namespace vnx::PDF::convert_detail {

/// With it, LibreOffice reads what `MakeRoomInCsv` returns: texts in quotation marks, and numbers without.
constexpr const char* e_csv_filter = "Text - txt - csv (StarCalc):44,34,76,1,,0,true";

/// The table as LibreOffice prints it value by value. What it would take for a number and print otherwise, such as
/// 00471, becomes a text, like the rest of its column. Each line of a value has a row, long lines are broken, and
/// blanks widen the columns: else it cuts off what doesn't fit. Throws where a table has more rows or columns than it
/// reads. Which of the separators it has is guessed.
std::string MakeRoomInCsv(std::string_view table, std::string_view separators = ",;\t|");

}  // namespace vnx::PDF::convert_detail
