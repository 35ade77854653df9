#include "icu/CodePages.h"

#include <unicode/ucnv.h>

#include "Common/Exception.h"
#include "Common/Owned.h"
#include "Common/Unicode.h"

namespace vnx::ICU {

DecodedText DecodeCodePage(std::string_view bytes, const char* name) {
    UErrorCode ec = U_ZERO_ERROR;
    const Common::Owned<UConverter, ucnv_close> converter(ucnv_open(name, &ec));
    VNX_CHECK(!U_FAILURE(ec), u_errorName(ec));

    DecodedText decoded;
    const char *next = bytes.data(), *const end = next + bytes.size();
    while (next < end) {
        const UChar32 character = ucnv_getNextUChar(converter.get(), &next, end, &ec);
        if (U_FAILURE(ec))
            break;
        char16_t units[2];
        const size_t count = Uni::CodePoint_to_UTF16Nat(character, units, 2);
        decoded.text.append(units, count);
        decoded.ends.insert(decoded.ends.end(), count, next - bytes.data());
    }
    return decoded;
}

}  // namespace vnx::ICU
