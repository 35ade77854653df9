#include "PDF/Text/Sentences.h"

#include <unicode/uchar.h>

#include <string_view>

#include "PDF/Text/Characters.h"

namespace vnx::PDF {

bool GoesOnInNextLine(char16_t last, char16_t first) {
    constexpr std::u16string_view ends = u".:;!?。：；！？";
    return IsLetter(first) && !IsCapital(first) && ends.find(last) == ends.npos;
}

bool IsWrittenWithoutBlanks(char16_t unit) {
    constexpr char16_t e_thai = 0x0E00;  // the first such script: others need no Unicode library
    return unit >= e_thai &&
           (IsIdeographic(unit) || u_getIntPropertyValue(unit, UCHAR_LINE_BREAK) == U_LB_COMPLEX_CONTEXT);
}

}  // namespace vnx::PDF
