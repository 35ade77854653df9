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
    return Reorder(visual, UBIDI_REORDER_INVERSE_LIKE_DIRECT, is_right_to_left ? UBIDI_RTL : UBIDI_DEFAULT_LTR, 0);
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
