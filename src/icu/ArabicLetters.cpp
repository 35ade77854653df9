#include "icu/ArabicLetters.h"

#include <unicode/ushape.h>

#include <algorithm>

#include "Common/Exception.h"

namespace vnx::ICU {
namespace {

constexpr char16_t e_first_arabic = 0x600;

UString Shape(const UString& text, uint32_t letters) {
    std::u16string shaped(2 * text.GetLength(), u'\0');  // a ligature may become two letters
    UErrorCode ec = U_ZERO_ERROR;
    const int32_t length = u_shapeArabic(text.GetBuffer(), static_cast<int32_t>(text.GetLength()), shaped.data(),
                                         static_cast<int32_t>(shaped.size()),
                                         letters | U_SHAPE_TEXT_DIRECTION_LOGICAL | U_SHAPE_LENGTH_GROW_SHRINK, &ec);
    VNX_CHECK(!U_FAILURE(ec), u_errorName(ec));
    shaped.resize(length);
    return UString(shaped);
}

/// Vowel signs have forms that stand alone, which few fonts have.
char16_t AsMark(char16_t unit) {
    constexpr char16_t e_first_form = 0xFE70, e_last_form = 0xFE7F, e_first_mark = 0x64B;
    return unit >= e_first_form && unit <= e_last_form ? e_first_mark + (unit - e_first_form) / 2 : unit;
}

}  // namespace

UString JoinLetters(const UString& text) {
    if (std::ranges::none_of(text.View(), [](char16_t unit) { return unit >= e_first_arabic; }))
        return text;
    std::u16string joined(Shape(text, U_SHAPE_LETTERS_SHAPE).View());
    std::ranges::transform(joined, joined.begin(), AsMark);
    return UString(joined);
}

UString SeparateLetters(const UString& text) { return Shape(text, U_SHAPE_LETTERS_UNSHAPE); }

}  // namespace vnx::ICU
