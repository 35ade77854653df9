#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "Common/Export.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

/// A PDF date, and the string object that it was read from.
class VNX_API Date {
public:
    Date() = default;
    Date(uint16_t y, uint8_t m, uint8_t d, uint8_t h, uint8_t min, uint8_t s)
        : year(y), month(m), day(d), hour(h), minute(min), second(s) {}
    explicit Date(SDF::Obj* str) { Attach(str); }

    /// Reads text such as "2015-03-06T12:15:30.5+05:30", of which all after the year is optional.
    static std::optional<Date> FromISO8601(std::string_view text);

    /// Reads `str` as far as it has digits, and checks no month. Text that doesn't begin with a year, such as
    /// "Monday, March 03, 1997", gives none: the year is 0, as it is without any text.
    void Attach(SDF::Obj* str);
    /// Writes the date into `str`, which becomes the attached string: no text if the year is 0. False when there is no
    /// string to write to.
    bool Update(SDF::Obj* str = nullptr);
    /// In universal time.
    void SetCurrentTime();

    uint16_t year = 0;
    uint8_t month = 1;
    uint8_t day = 1;
    uint8_t hour = 0;
    uint8_t minute = 0;
    uint8_t second = 0;
    char UT = 0;  ///< relation to universal time: '+', '-', 'Z', or 0 when unknown, which is written as 'Z'
    uint8_t UT_hour = 0;
    uint8_t UT_minutes = 0;
    SDF::Obj* mp_obj = nullptr;

private:
    void Parse(std::string_view text);
};

}  // namespace vnx::PDF
