#include "PDF/Text/FindAddresses.h"

#include <algorithm>
#include <optional>

#include "Common/Ascii.h"

namespace vnx::PDF {

namespace {

using ICU::TextRange;
using Text = std::u16string_view;

bool EndsWebAddress(char16_t unit) {
    return Ascii::IsLetterOrDigit(unit) || Text(u"+&@#/%=~_|$").find(unit) != Text::npos;
}

bool IsInWebAddress(char16_t unit) { return EndsWebAddress(unit) || Text(u"-?!:,.").find(unit) != Text::npos; }

bool IsInMailName(char16_t unit) {
    return Ascii::IsLetterOrDigit(unit) || Text(u"!#$%&'*+/=?^_`{|}~-").find(unit) != Text::npos;
}

size_t GetPrefixLength(Text text) {
    constexpr Text e_prefixes[] = {u"https://", u"http://", u"ftp://", u"file://", u"www.", u"ftp."};
    const auto prefix = std::ranges::find_if(e_prefixes, [&](Text each) { return text.starts_with(each); });
    return prefix == std::end(e_prefixes) ? 0 : prefix->size();
}

/// `begin` where no address goes on there.
size_t FindWebAddressEnd(Text text, size_t begin) {
    size_t end = begin;
    for (size_t i = begin; i < text.size();) {
        if (text[i] == '(') {
            i = std::ranges::find_if_not(text.substr(i + 1), IsInWebAddress) - text.begin();
            if (i == text.size() || text[i] != ')')
                break;
            end = ++i;
        } else if (IsInWebAddress(text[i])) {
            end = EndsWebAddress(text[i++]) ? i : end;
        } else {
            break;
        }
    }
    return end;
}

std::optional<TextRange> FindWebAddress(Text text, size_t start) {
    for (size_t i = text.find_first_of(u"hfw", start); i != text.npos; i = text.find_first_of(u"hfw", i + 1)) {
        const size_t rest = i + GetPrefixLength(text.substr(i));
        if (const size_t end = rest > i ? FindWebAddressEnd(text, rest) : rest; end > rest)
            return TextRange{i, end};
    }
    return std::nullopt;
}

/// Single full stops stand between the parts of a name.
size_t FindMailNameBegin(Text text, size_t start, size_t at_sign) {
    size_t begin = at_sign;
    while (begin > start) {
        const bool is_stop = text[begin - 1] == '.' && begin < at_sign && begin - 1 > start;
        if (!IsInMailName(text[begin - 1]) && !(is_stop && IsInMailName(text[begin - 2])))
            break;
        --begin;
    }
    return begin;
}

/// `begin` where no host with a full stop stands. Hyphens stand only within its parts.
size_t FindHostEnd(Text text, size_t begin) {
    const auto is_in_part = [](char16_t unit) { return Ascii::IsLetterOrDigit(unit) || unit == '-'; };
    size_t end = begin;
    for (size_t i = begin, count = 1; i < text.size() && Ascii::IsLetterOrDigit(text[i]); ++i, ++count) {
        const size_t stop = std::ranges::find_if_not(text.substr(i), is_in_part) - text.begin();
        i = text.find_last_not_of('-', stop - 1) + 1;
        if (count > 1)
            end = i;
        if (i == text.size() || text[i] != '.')
            break;
    }
    return end;
}

std::optional<TextRange> FindMailAddress(Text text, size_t start) {
    for (size_t at = text.find('@', start); at != text.npos; at = text.find('@', at + 1)) {
        const size_t begin = FindMailNameBegin(text, start, at), end = FindHostEnd(text, at + 1);
        if (begin < at && end > at + 1)
            return TextRange{begin, end};
    }
    return std::nullopt;
}

}  // namespace

std::vector<TextRange> FindAddresses(Text text) {
    std::vector<TextRange> addresses;
    auto web = FindWebAddress(text, 0), mail = FindMailAddress(text, 0);
    while (web || mail) {
        const TextRange first = !mail || (web && web->begin <= mail->begin) ? *web : *mail;
        addresses.push_back(first);
        if (web && web->begin < first.end)
            web = FindWebAddress(text, first.end);
        if (mail && mail->begin < first.end)
            mail = FindMailAddress(text, first.end);
    }
    return addresses;
}

bool IsMailAddress(Text text) {
    const auto found = FindMailAddress(text, 0);
    return found && found->begin == 0 && found->end == text.size();
}

}  // namespace vnx::PDF
