#pragma once

#include <cstdint>
#include <string>

namespace vnx::PDF {

class Date;

/// A moment as XMP metadata has it.
struct XmpDateTime {
    int32_t year, month, day, hour, minute, second;
    int32_t tz_sign;  ///< -1: west of Greenwich, 1: east, 0: universal time
    int32_t tz_hour, tz_minute;
    int32_t nanosecond;

    bool operator==(const XmpDateTime&) const = default;
};

/// A date whose zone is unknown counts as universal time.
XmpDateTime DateToXmpDateTime(const Date& date);
/// The date as the text of an XMP property.
std::string FormatXmpDate(const Date& date);

}  // namespace vnx::PDF
