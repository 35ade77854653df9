#pragma once

#include <string>
#include <string_view>

namespace vnx::PDF::convert_detail {

/// How LibreOffice reads a table in UTF-8, such as a CSV file, so that it prints each value as it is written. It would
/// make 471 of 00471.
std::string DescribeCsv(std::string_view table);

/// The same table, with blanks behind some values and perhaps a last row of nothing else: LibreOffice makes columns too
/// narrow and rows too low, and cuts off what doesn't fit.
std::string MakeRoomInCsv(std::string_view table);

}  // namespace vnx::PDF::convert_detail
