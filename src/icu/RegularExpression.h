#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string_view>

struct URegularExpression;

namespace vnx::ICU {

/// The units of a text from `begin` up to `end`.
struct TextRange {
    size_t begin, end;
};

/// In Perl's syntax. One thread uses it at a time.
class RegularExpression {
public:
    /// Throws for a malformed pattern.
    RegularExpression(std::u16string_view pattern, bool ignore_case);

    /// The first match from `start` on that isn't empty; `start` counts as the beginning of the text.
    /// Throws when the pattern takes unreasonable time or memory on this text.
    std::optional<TextRange> Find(std::u16string_view text, size_t start);

private:
    std::unique_ptr<URegularExpression, void (*)(URegularExpression*)> mp_expression;
};

}  // namespace vnx::ICU
