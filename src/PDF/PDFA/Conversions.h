#pragma once

#include <cstdint>
#include <set>
#include <vector>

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

/// The data of a /CIDSet stream: one bit for each CID up to the largest, the highest bit of a byte first.
std::vector<uint8_t> CidSetToBits(const std::set<uint16_t>& cids);

}  // namespace vnx::PDF
