#include "icu/RegularExpression.h"

#include <unicode/uregex.h>

#include <string>

#include "Common/Numeric.h"

namespace vnx::ICU {

namespace {

/// In the library's steps: under a second, and many times what a crowded page needs.
constexpr int32_t e_time_limit = 4000;

void Check(UErrorCode status, const char* what) {
    VNX_CHECK(U_SUCCESS(status), std::string(what) + ": " + u_errorName(status));
}

}  // namespace

RegularExpression::RegularExpression(std::u16string_view pattern, bool ignore_case)
    : mp_expression(nullptr, uregex_close) {
    UErrorCode status = U_ZERO_ERROR;
    mp_expression.reset(uregex_open(pattern.data(), Common::SaturateCast<int32_t>(pattern.size()),
                                    UREGEX_DOTALL | (ignore_case ? UREGEX_CASE_INSENSITIVE : 0), nullptr, &status));
    uregex_setTimeLimit(mp_expression.get(), e_time_limit, &status);
    Check(status, "Bad regular expression");
}

std::optional<TextRange> RegularExpression::Find(std::u16string_view text, size_t start) {
    if (start >= text.size())
        return std::nullopt;
    URegularExpression* const expression = mp_expression.get();
    UErrorCode status = U_ZERO_ERROR;
    uregex_setText(expression, text.data() + start, Common::SaturateCast<int32_t>(text.size() - start), &status);
    while (uregex_findNext(expression, &status)) {
        const TextRange match = {start + uregex_start(expression, 0, &status),
                                 start + uregex_end(expression, 0, &status)};
        if (match.begin < match.end)
            return match;
    }
    Check(status, "The regular expression is too complex for this text");
    return std::nullopt;
}

}  // namespace vnx::ICU
