#include <gtest/gtest.h>

#include "PDF/Date.h"
#include "PDF/PDFA/Conversions.h"

namespace vnx::PDF {
namespace {

TEST(PDFAConversions, NormalisesTheTimeZone) {
    const struct {
        char relation;
        uint8_t hours, minutes;
        int sign, xmp_hours, xmp_minutes;
    } cases[] = {
        {'-', 5,  30, -1, 5,  30},
        {'+', 0,  0,  0,  0,  0 },
        {'Z', 5,  30, 0,  0,  0 },
        {'+', 30, 99, 1,  23, 59}
    };
    for (const auto& c : cases) {
        Date date(2015, 3, 6, 12, 15, 30);
        date.UT = c.relation;
        date.UT_hour = c.hours;
        date.UT_minutes = c.minutes;
        EXPECT_EQ(DateToXmpDateTime(date), (XmpDateTime{2015, 3, 6, 12, 15, 30, c.sign, c.xmp_hours, c.xmp_minutes, 0}))
            << c.relation << int{c.hours};
    }
}

}  // namespace
}  // namespace vnx::PDF
