#include "PDF/PDFA/Conversions.h"

#include <algorithm>
#include <cstdio>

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

std::string FormatXmpDate(const Date& date) {
    const XmpDateTime time = DateToXmpDateTime(date);
    char text[64];
    std::snprintf(text, sizeof text, "%04d-%02d-%02dT%02d:%02d:%02d", time.year, time.month, time.day, time.hour,
                  time.minute, time.second);
    std::string result = text;
    if (time.tz_sign == 0)
        return result + 'Z';
    std::snprintf(text, sizeof text, "%c%02d:%02d", time.tz_sign > 0 ? '+' : '-', time.tz_hour, time.tz_minute);
    return result + text;
}

}  // namespace vnx::PDF
