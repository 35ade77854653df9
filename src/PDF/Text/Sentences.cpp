#include "PDF/Text/Sentences.h"

#include <unicode/uchar.h>

#include <string_view>

#include "Common/Ascii.h"
#include "PDF/Text/Characters.h"

namespace vnx::PDF {

// Most documents need no more than ASCII here, and so can do without the time in which the Unicode library is loaded.

bool IsCapital(char16_t unit) { return unit < 0x80 ? Ascii::IsUpper(unit) : u_isupper(unit); }

bool GoesOnInNextLine(char16_t last, char16_t first) {
    constexpr std::u16string_view ends = u".:;!?。：；！？";
    const bool is_letter = first < 0x80 ? Ascii::IsLetter(first) : u_isalpha(first);
    return is_letter && !IsCapital(first) && ends.find(last) == ends.npos;
}

bool IsWrittenWithoutBlanks(char16_t unit) {
    constexpr char16_t e_thai = 0x0E00;  // the first such script
    return unit >= e_thai &&
           (IsIdeographic(unit) || u_getIntPropertyValue(unit, UCHAR_LINE_BREAK) == U_LB_COMPLEX_CONTEXT);
}

}  // namespace vnx::PDF
