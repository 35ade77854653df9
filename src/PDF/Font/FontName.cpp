#include "PDF/Font/FontName.h"

#include <algorithm>

#include "Common/Ascii.h"

namespace vnx::PDF::Fnt {
namespace {

constexpr size_t e_subset_tag_size = 7;
constexpr size_t e_max_family_size = 31;

bool ContainsAny(std::string_view text, std::initializer_list<std::string_view> lower_case_words) {
    const std::string lower = Ascii::ToLowerCase(text);
    return std::ranges::any_of(lower_case_words, [&](std::string_view word) { return lower.find(word) != lower.npos; });
}

}  // namespace

FontName::FontName(std::string_view name, bool known_bold, bool known_italic) : bold(known_bold), italic(known_italic) {
    name = WithoutSubsetTag(name);

    size_t separator = name.find(',');
    if (separator == name.npos || separator == 0)
        separator = name.find('-');
    if (separator != name.npos && separator > 0)
        style = name.substr(separator + 1);

    bold = bold || ContainsAny(style, {"bold", "black", "demi"});
    italic = italic || ContainsAny(style, {"italic", "oblique"});
    if (!style.empty() && (bold || italic))
        name = name.substr(0, separator);

    family = KeepLettersAndDigits(name.substr(0, e_max_family_size));
    for (const std::string_view suffix : {"MS", "PSMT"})
        if (family.ends_with(suffix))
            family.erase(family.size() - suffix.size());
    if (ContainsAny(family, {"trebuchet"}))
        family = "TrebuchetMS";
}

bool HasSubsetTag(std::string_view name) {
    return name.size() > e_subset_tag_size && name.find('+') == e_subset_tag_size - 1;
}

std::string_view WithoutSubsetTag(std::string_view name) {
    return name.substr(HasSubsetTag(name) ? e_subset_tag_size : 0);
}

std::string KeepLettersAndDigits(std::string_view text) {
    std::string kept(text);
    std::erase_if(kept, [](char c) { return !Ascii::IsLetterOrDigit(c); });
    return kept;
}

}  // namespace vnx::PDF::Fnt
