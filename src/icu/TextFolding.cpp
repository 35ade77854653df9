#include "icu/TextFolding.h"

#include <unicode/unorm2.h>
#include <unicode/ustring.h>

#include <algorithm>
#include <span>

#include "Common/Ascii.h"
#include "Common/Exception.h"

namespace vnx::ICU {
namespace {

constexpr char16_t e_soft_hyphen = 0xAD, e_micro = 0xB5, e_times = 0xD7, e_sharp_s = 0xDF, e_first_mark = 0x300;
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
    constexpr char16_t e_first_radical = 0x2E80, e_first_hangul = 0xAC00, e_last_private = 0xF8FF;
    if (unit < e_first_radical || (unit >= e_first_hangul && unit <= e_last_private))
        return {};
    UErrorCode ec = U_ZERO_ERROR;
    const int32_t count = unorm2_getDecomposition(GetNormalizer<unorm2_getNFKCInstance>(), unit, buffer.data(),
                                                  static_cast<int32_t>(buffer.size()), &ec);
    return U_FAILURE(ec) || count <= 0 ? std::u16string_view() : std::u16string_view(buffer.data(), count);
}

/// Dashes, quotes, currencies, arrows, mathematics, frames, bullets, and what only a font of its own can tell.
bool IsSymbol(char16_t unit) {
    return (unit >= 0x2000 && unit < 0x20D0) || (unit >= 0x2190 && unit < 0x2460) ||
           (unit >= 0x2500 && unit < 0x2C00) || (unit >= 0xE000 && unit < 0xF900);
}

/// Whether neither marks nor case need ICU's tables, which take longer to load than a page to read.
bool IsPlain(char16_t unit) { return (unit < 0x100 && unit != e_micro && unit != e_sharp_s) || IsSymbol(unit); }

char16_t ToLowerPlain(char16_t unit) {
    const bool is_upper_latin = unit >= 0xC0 && unit <= 0xDE && unit != e_times;
    return is_upper_latin ? unit + 0x20 : Ascii::ToLower(unit);
}

void AppendComposed(std::u16string& text, char16_t unit) {
    const UChar32 composed = unit >= e_first_mark && !IsSymbol(unit) && !text.empty()
                                 ? unorm2_composePair(GetNormalizer<unorm2_getNFCInstance>(), text.back(), unit)
                                 : U_SENTINEL;
    if (composed > 0 && composed <= 0xFFFF)
        text.back() = static_cast<char16_t>(composed);
    else
        text += unit;
}

}  // namespace

// Nearly every text asks, so this must not load ICU.
bool IsInvisible(char16_t unit) {
    constexpr std::pair<char16_t, char16_t> e_ranges[] = {
        {e_soft_hyphen, e_soft_hyphen},
        {0x034F,        0x034F       }, // joins letters for sorting
        {0x061C,        0x061C       },
        {0x115F,        0x1160       }, // fillers of Korean syllables
        {0x17B4,        0x17B5       },
        {0x180B,        0x180F       },
        {0x200B,        0x200F       }, // joiners and directions, as the next two
        {0x202A,        0x202E       },
        {0x2060,        0x206F       },
        {0x3164,        0x3164       },
        {0xFE00,        0xFE0F       }, // variation selectors
        {0xFEFF,        0xFEFF       }, // byte order mark
        {0xFFA0,        0xFFA0       },
        {0xFFF0,        0xFFF8       },
    };
    const auto holds_unit = [=](const auto& range) { return unit >= range.first && unit <= range.second; };
    return unit >= e_soft_hyphen && std::ranges::any_of(e_ranges, holds_unit);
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
    if (IsPlain(unit)) {
        text += ignores_case ? ToLowerPlain(unit) : unit;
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
