#include "PDF/Replace/Replacements.h"

#include <algorithm>

namespace vnx::PDF::Replace {

UString Replacements::FillIn(std::u16string_view text) const {
    std::vector<std::pair<std::u16string, std::u16string_view>> placeholders;
    for (const auto& [name, replacement] : strings)
        if (const UString whole = start + name + end; !whole.Empty())
            placeholders.emplace_back(whole.View(), replacement.View());
    std::u16string filled;
    while (!text.empty()) {
        // The longest, which comes last among those that begin alike.
        const auto found = std::find_if(placeholders.rbegin(), placeholders.rend(),
                                        [&](const auto& placeholder) { return text.starts_with(placeholder.first); });
        const bool is_found = found != placeholders.rend();
        filled += is_found ? found->second : text.substr(0, 1);
        text.remove_prefix(is_found ? found->first.size() : 1);
    }
    return UString(filled);
}

}  // namespace vnx::PDF::Replace
