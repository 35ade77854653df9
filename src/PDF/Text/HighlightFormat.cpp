#include "PDF/Text/HighlightFormat.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <optional>

#include "Common/Exception.h"

namespace vnx::PDF {

namespace {

/// What stands behind the name, the next "=" and any blanks. None if the tag hasn't the name.
std::optional<std::string_view> FindValue(std::string_view tag, std::string_view name) {
    const size_t equals = tag.find('=', std::min(tag.find(name), tag.size()));
    if (equals == tag.npos)
        return std::nullopt;
    return tag.substr(std::min(tag.find_first_not_of(' ', equals + 1), tag.size()));
}

/// Only digits make a number. Those too large stay just below the largest int, so that a page number can be raised.
std::optional<int> FindNumber(std::string_view tag, std::string_view name) {
    const std::string_view value = FindValue(tag, name).value_or("");
    unsigned number = UINT_MAX;
    if (std::from_chars(value.data(), value.data() + value.size(), number).ec == std::errc::invalid_argument)
        return std::nullopt;
    return std::min<unsigned>(number, INT_MAX - 1);
}

}  // namespace

std::string FormatHighlights(const std::set<Highlights::Highlight>& entries) {
    std::string text = "<XML>\n<Body units=characters version=2>\n<Highlight>";
    for (const auto& [page_num, position, length] : entries)
        if (page_num >= 1)
            text += "\n<loc pg=" + std::to_string(page_num - 1) + " pos=" + std::to_string(position) +
                    " len=" + std::to_string(length) + ">";
    return text + "\n</Highlight>\n</Body>\n</XML>";
}

void ParseHighlightFormat(std::string_view text, std::set<Highlights::Highlight>& entries) {
    for (size_t begin, end = 0; (begin = text.find('<', end)) != text.npos;) {
        end = text.find('>', begin);
        const std::string_view tag = text.substr(begin, end - begin);
        if (tag.find("/H") != tag.npos)
            return;
        if (tag.find("Body") != tag.npos) {
            VNX_CHECK(FindValue(tag, "units").value_or("c").starts_with('c'), "units must be 'characters'");
        } else if (tag.find("loc") != tag.npos && end != text.npos) {
            if (const std::optional<int> page_index = FindNumber(tag, "pg"))
                entries.insert(
                    {*page_index + 1, FindNumber(tag, "pos").value_or(0), FindNumber(tag, "len").value_or(0)});
        }
    }
}

}  // namespace vnx::PDF
