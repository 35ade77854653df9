#include "icu/TextFolding.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/ustring.h>

#include <span>

#include "Common/Ascii.h"
#include "Common/Exception.h"

namespace vnx::ICU {
namespace {

constexpr char16_t e_soft_hyphen = 0xAD, e_first_mark = 0x300;
constexpr char16_t e_capital_dotted_i = 0x130, e_small_dotless_i = 0x131;

using GetInstance = const UNormalizer2*(UErrorCode*);

template <GetInstance get_instance>
const UNormalizer2* GetNormalizer() {
    static const UNormalizer2* const normalizer = [] {
        UErrorCode ec = U_ZERO_ERROR;
        const UNormalizer2* const instance = get_instance(&ec);
        VNX_CHECK(!U_FAILURE(ec), u_errorName(ec));
        return instance;
    }();
    return normalizer;
}

/// What a character is another form of, such as a joined Arabic letter, a wide digit, or a radical for the ideograph.
/// Few have any. Hangul counts as whole.
std::u16string_view FindPlainForm(char16_t unit, std::span<char16_t> buffer) {
    constexpr char16_t e_first_radical = 0x2E80, e_first_hangul = 0xAC00, e_last_surrogate = 0xDFFF;
    if (unit < e_first_radical || (unit >= e_first_hangul && unit <= e_last_surrogate))
        return {};
    UErrorCode ec = U_ZERO_ERROR;
    const int32_t count = unorm2_getDecomposition(GetNormalizer<unorm2_getNFKCInstance>(), unit, buffer.data(),
                                                  static_cast<int32_t>(buffer.size()), &ec);
    return U_FAILURE(ec) || count <= 0 ? std::u16string_view() : std::u16string_view(buffer.data(), count);
}

void AppendComposed(std::u16string& text, char16_t unit) {
    const UChar32 composed = unit >= e_first_mark && !text.empty()
                                 ? unorm2_composePair(GetNormalizer<unorm2_getNFCInstance>(), text.back(), unit)
                                 : U_SENTINEL;
    if (composed > 0 && composed <= 0xFFFF)
        text.back() = static_cast<char16_t>(composed);
    else
        text += unit;
}

}  // namespace

bool IsInvisible(char16_t unit) {
    return unit == e_soft_hyphen ||
           (unit >= e_first_mark && u_hasBinaryProperty(unit, UCHAR_DEFAULT_IGNORABLE_CODE_POINT));
}

char16_t JoinAccent(char16_t accent, char16_t letter) {
    constexpr std::u16string_view accents =
        u"`\u00B4\u02C6\u02DC\u00AF\u02D8\u02D9\u00A8\u02DA\u02DD\u02C7\u00B8\u02DB";
    constexpr std::u16string_view marks =
        u"\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u030A\u030B\u030C\u0327\u0328";
    static_assert(accents.size() == marks.size());
    const size_t index = accents.find(accent);
    if (index == accents.npos)
        return 0;
    const UChar32 joined = unorm2_composePair(GetNormalizer<unorm2_getNFCInstance>(),
                                              letter == e_small_dotless_i ? u'i' : letter, marks[index]);
    return joined > 0 && joined <= 0xFFFF ? static_cast<char16_t>(joined) : 0;
}

void AppendFolded(std::u16string& text, char16_t unit, bool ignores_case) {
    if (unit != e_soft_hyphen && IsInvisible(unit))
        return;
    char16_t buffer[18];  // the longest is a blessing
    if (const std::u16string_view plain = FindPlainForm(unit, buffer); !plain.empty()) {
        for (const char16_t part : plain)
            AppendFolded(text, part, ignores_case);
        return;
    }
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
