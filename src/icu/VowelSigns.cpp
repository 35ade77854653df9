#include "icu/VowelSigns.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>

#include <algorithm>

namespace vnx::ICU {
namespace {

/// From Devanagari on, as far as the scripts that came from India go. Thai and Lao are typed as they are written.
bool MayBeIndic(char16_t unit) { return unit >= 0x900 && unit < 0x1D00; }

bool StandsInFront(char16_t unit) {
    switch (u_getIntPropertyValue(unit, UCHAR_INDIC_POSITIONAL_CATEGORY)) {
        case U_INPC_LEFT:
        case U_INPC_BOTTOM_AND_LEFT:
        case U_INPC_TOP_AND_LEFT:
        case U_INPC_LEFT_AND_RIGHT:
        case U_INPC_TOP_AND_LEFT_AND_RIGHT:
        case U_INPC_TOP_AND_BOTTOM_AND_LEFT:
            return true;
        default:
            return false;
    }
}

/// The sign itself when it is all of one piece.
std::u16string SplitSign(char16_t sign) {
    char16_t parts[8];
    UErrorCode ec = U_ZERO_ERROR;
    const int32_t count =
        unorm2_getDecomposition(unorm2_getNFDInstance(&ec), sign, parts, static_cast<int32_t>(std::size(parts)), &ec);
    return U_SUCCESS(ec) && count > 0 ? std::u16string(parts, count) : std::u16string(1, sign);
}

}  // namespace

std::u16string PutVowelSignsInFront(std::u16string_view text) {
    if (std::ranges::none_of(text, MayBeIndic))
        return std::u16string(text);
    std::u16string painted;
    size_t letter = text.npos;  // the last one, with what stands in front of it
    for (const char16_t unit : text) {
        if (letter != text.npos && MayBeIndic(unit) && StandsInFront(unit)) {
            const std::u16string parts = SplitSign(unit);
            painted.insert(letter, 1, parts[0]);
            painted.append(parts, 1);
            continue;
        }
        if (!MayBeIndic(unit))
            letter = text.npos;
        else if (!(U_GET_GC_MASK(unit) & U_GC_M_MASK))
            letter = painted.size();
        painted += unit;
    }
    return painted;
}

bool IsVowelSign(char16_t unit) { return MayBeIndic(unit) && u_charType(unit) == U_COMBINING_SPACING_MARK; }

}  // namespace vnx::ICU
