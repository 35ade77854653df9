#include "icu/LineBreaks.h"

#include <unicode/ubrk.h>

#include <algorithm>

#include "Common/Exception.h"
#include "Common/Numeric.h"
#include "Common/Owned.h"

namespace vnx::ICU {
namespace {

/// From Thai on, but for Hangul, whose words are parted by blanks.
bool IsWrittenWithoutBlanks(char16_t unit) { return unit >= 0x0E00 && !(unit >= 0xAC00 && unit <= 0xD7FF); }

}  // namespace

std::vector<size_t> FindLineBreaks(std::u16string_view word) {
    if (std::ranges::none_of(word, IsWrittenWithoutBlanks))
        return {};
    return FindLineBreaks(word, [](char16_t before, char16_t) { return IsWrittenWithoutBlanks(before); });
}

std::vector<size_t> FindLineBreaks(std::u16string_view text, bool (*counts)(char16_t before, char16_t after)) {
    UErrorCode ec = U_ZERO_ERROR;
    const Common::Owned<UBreakIterator, ubrk_close> breaks(
        ubrk_open(UBRK_LINE, "", text.data(), Common::SaturateCast<int32_t>(text.size()), &ec));
    VNX_CHECK(!U_FAILURE(ec), u_errorName(ec));

    std::vector<size_t> places;
    for (int32_t place; (place = ubrk_next(breaks.get())) != UBRK_DONE;)
        if (static_cast<size_t>(place) < text.size() && counts(text[place - 1], text[place]))
            places.push_back(place);
    return places;
}

}  // namespace vnx::ICU
