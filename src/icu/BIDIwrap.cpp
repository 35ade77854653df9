#include "icu/BIDIwrap.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>

#include "Common/Exception.h"
#include "Common/Owned.h"

namespace vnx::ICU {
namespace {

using Bidi = Common::Owned<UBiDi, ubidi_close>;

/// It reads the text where that stands.
Bidi Analyze(const UString& text, UBiDiReorderingMode mode, UBiDiLevel level) {
    Bidi bidi(ubidi_open());
    VNX_CHECK(bidi != nullptr, "ubidi_open failed");
    ubidi_setReorderingMode(bidi.get(), mode);
    UErrorCode ec = U_ZERO_ERROR;
    ubidi_setPara(bidi.get(), text.GetBuffer(), static_cast<int32_t>(text.GetLength()), level, nullptr, &ec);
    VNX_CHECK(!U_FAILURE(ec), u_errorName(ec));
    return bidi;
}

UString Reorder(const UString& text, UBiDiReorderingMode mode, UBiDiLevel level, uint16_t options) {
    if (text.Empty())
        return {};
    const Bidi bidi = Analyze(text, mode, level);
    const auto length = static_cast<int32_t>(text.GetLength());
    std::u16string reordered(length, u'\0');
    UErrorCode ec = U_ZERO_ERROR;
    const int32_t written = ubidi_writeReordered(bidi.get(), reordered.data(), length, options, &ec);
    VNX_CHECK(!U_FAILURE(ec), u_errorName(ec));
    reordered.resize(written);
    return reordered;
}

/// Brackets around Latin words belong to these where such a word stands before them, too: "the (old) town". ICU only
/// knows that for text that isn't painted yet. So it gets a letter in their place.
std::u16string TakeLatinBracketsForLetters(std::u16string_view painted) {
    struct Bracket {
        size_t place;
        bool follows_latin;
        size_t latin_count, rtl_count;  // before it
    };
    std::u16string text(painted);
    std::vector<Bracket> open;
    bool follows_latin = false;
    size_t latin_count = 0, rtl_count = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        if (IsRightToLeft(painted[i]) || u_charDirection(painted[i]) == U_LEFT_TO_RIGHT) {
            follows_latin = !IsRightToLeft(painted[i]);
            ++(follows_latin ? latin_count : rtl_count);
            continue;
        }
        const int32_t type = u_getIntPropertyValue(painted[i], UCHAR_BIDI_PAIRED_BRACKET_TYPE);
        if (type == U_BPT_OPEN)
            open.push_back({i, follows_latin, latin_count, rtl_count});
        if (type != U_BPT_CLOSE || open.empty() || u_charMirror(painted[open.back().place]) != painted[i])
            continue;
        const Bracket start = open.back();
        open.pop_back();
        if (start.follows_latin && start.latin_count < latin_count && start.rtl_count == rtl_count)
            text[start.place] = text[i] = u'a';
    }
    return text;
}

}  // namespace

bool IsRightToLeft(char16_t unit) {
    return (unit >= 0x590 && unit <= 0x8FF) || (unit >= 0xFB1D && unit <= 0xFDFF) || (unit >= 0xFE70 && unit <= 0xFEFE);
}

bool IsLeftToRight(char16_t unit) {
    switch (u_charDirection(unit)) {
        case U_LEFT_TO_RIGHT:
        case U_EUROPEAN_NUMBER:
        case U_ARABIC_NUMBER:
            return true;
        case U_DIR_NON_SPACING_MARK:
            return !IsRightToLeft(unit);
        default:
            return false;
    }
}

bool IsMostlyRightToLeft(std::u16string_view text) {
    if (std::ranges::none_of(text, IsRightToLeft))
        return false;
    size_t from_right = 0, from_left = 0;
    for (size_t i = 0; i < text.size();) {
        UChar32 character = 0;
        U16_NEXT(text.data(), i, text.size(), character);
        const UCharDirection direction = u_charDirection(character);
        from_left += direction == U_LEFT_TO_RIGHT;
        from_right += direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
    }
    return from_right > 0 && from_right >= from_left;
}

bool IsMark(char16_t unit) {
    // Only text of these scripts is worth loading the tables for.
    return (unit >= 0x300 && unit <= 0x36F) ||
           (unit >= 0x590 && unit < 0x1E00 && u_charDirection(unit) == U_DIR_NON_SPACING_MARK);
}

UString TransformInverseBidi(const UString& visual, bool is_right_to_left) {
    if (visual.Empty())
        return {};
    const UString marked(TakeLatinBracketsForLetters(visual.View()));
    const Bidi bidi =
        Analyze(marked, UBIDI_REORDER_INVERSE_LIKE_DIRECT, is_right_to_left ? UBIDI_RTL : UBIDI_DEFAULT_LTR);
    UErrorCode ec = U_ZERO_ERROR;
    const int32_t run_count = ubidi_countRuns(bidi.get(), &ec);
    VNX_CHECK(!U_FAILURE(ec), u_errorName(ec));
    std::u16string text;
    for (int32_t i = 0; i < run_count; ++i) {
        int32_t start = 0, length = 0;
        const bool is_turned = ubidi_getVisualRun(bidi.get(), i, &start, &length) == UBIDI_RTL;
        std::u16string run(visual.View().substr(start, length));
        if (is_turned) {
            const std::u16string painted = run;
            ubidi_writeReverse(painted.data(), length, run.data(), length, UBIDI_DO_MIRRORING, &ec);
            VNX_CHECK(!U_FAILURE(ec), u_errorName(ec));
        }
        text += run;
    }
    return UString(text);
}

UString TransformBidi(const UString& logical, bool is_right_to_left, Marks marks) {
    return Reorder(logical, UBIDI_REORDER_DEFAULT, is_right_to_left ? UBIDI_RTL : UBIDI_LTR,
                   UBIDI_DO_MIRRORING | (marks == Marks::e_last ? UBIDI_KEEP_BASE_COMBINING : 0));
}

std::vector<int32_t> FindVisualOrder(const UString& logical, bool is_right_to_left) {
    std::vector<int32_t> order(logical.GetLength());
    if (order.empty())
        return order;
    UErrorCode ec = U_ZERO_ERROR;
    ubidi_getVisualMap(Analyze(logical, UBIDI_REORDER_DEFAULT, is_right_to_left ? UBIDI_RTL : UBIDI_LTR).get(),
                       order.data(), &ec);
    VNX_CHECK(!U_FAILURE(ec), u_errorName(ec));
    return order;
}

}  // namespace vnx::ICU
