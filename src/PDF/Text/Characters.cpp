#include "PDF/Text/Characters.h"

#include <unicode/uchar.h>

#include "Common/Ascii.h"

namespace vnx::PDF {

bool IsLetter(char16_t c) { return c < 0x80 ? Ascii::IsLetter(c) : u_isalpha(c); }
bool IsSmallLetter(char16_t c) { return c < 0x80 ? c >= 'a' && c <= 'z' : u_islower(c); }
bool IsCapital(char16_t c) { return c < 0x80 ? Ascii::IsUpper(c) : u_isupper(c); }

}  // namespace vnx::PDF
