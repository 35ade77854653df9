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

}  // namespace vnx::PDF
