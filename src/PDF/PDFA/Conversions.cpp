#include "PDF/PDFA/Conversions.h"

#include <algorithm>

#include "PDF/Date.h"

namespace vnx::PDF {

XmpDateTime DateToXmpDateTime(const Date& date) {
    XmpDateTime xmp{date.year, date.month, date.day, date.hour, date.minute, date.second};
    if ((date.UT == '+' || date.UT == '-') && (date.UT_hour != 0 || date.UT_minutes != 0)) {
        xmp.tz_sign = date.UT == '+' ? 1 : -1;
        xmp.tz_hour = std::min<int>(date.UT_hour, 23);
        xmp.tz_minute = std::min<int>(date.UT_minutes, 59);
    }
    return xmp;
}

std::vector<uint8_t> CidSetToBits(const std::set<uint16_t>& cids) {
    std::vector<uint8_t> bits(cids.empty() ? 0 : *cids.rbegin() / 8 + 1);
    for (const uint16_t cid : cids)
        bits[cid / 8] |= 0x80 >> (cid % 8);
    return bits;
}

}  // namespace vnx::PDF
