#include "icu/TextFolding.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/ustring.h>

#include "Common/Ascii.h"
#include "Common/Exception.h"

namespace vnx::ICU {
namespace {

constexpr char16_t e_soft_hyphen = 0xAD, e_first_mark = 0x300;

const UNormalizer2& GetComposer() {
    static const UNormalizer2* const composer = [] {
        UErrorCode ec = U_ZERO_ERROR;
        const UNormalizer2* const instance = unorm2_getNFCInstance(&ec);
        VNX_CHECK(!U_FAILURE(ec), u_errorName(ec));
        return instance;
    }();
    return *composer;
}

void AppendComposed(std::u16string& text, char16_t unit) {
    const UChar32 composed =
        unit >= e_first_mark && !text.empty() ? unorm2_composePair(&GetComposer(), text.back(), unit) : U_SENTINEL;
    if (composed > 0 && composed <= 0xFFFF)
        text.back() = static_cast<char16_t>(composed);
    else
        text += unit;
}

}  // namespace

bool IsInvisible(char16_t unit) {
    return unit >= e_soft_hyphen && u_hasBinaryProperty(unit, UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

void AppendFolded(std::u16string& text, char16_t unit, bool ignores_case) {
    if (unit != e_soft_hyphen && IsInvisible(unit))
        return;
    constexpr char16_t e_capital_dotted_i = 0x130, e_small_dotless_i = 0x131;
    if (unit < 0x80) {
        text += ignores_case ? Ascii::ToLower(unit) : unit;
    } else if (ignores_case && (unit == e_capital_dotted_i || unit == e_small_dotless_i)) {
        text += u'i';
    } else if (ignores_case && !U16_IS_SURROGATE(unit)) {
        char16_t folded[4];  // no character gives more than three
        UErrorCode ec = U_ZERO_ERROR;
        const int32_t count = u_strFoldCase(folded, std::size(folded), &unit, 1, U_FOLD_CASE_DEFAULT, &ec);
        VNX_CHECK(!U_FAILURE(ec), u_errorName(ec));
        for (const char16_t part : std::u16string_view(folded, count))
            AppendComposed(text, part);
    } else {
        AppendComposed(text, unit);
    }
}

}  // namespace vnx::ICU
