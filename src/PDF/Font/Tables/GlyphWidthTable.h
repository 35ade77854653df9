#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace vnx::PDF::Fnt {

/// The published advance widths of a standard font, by glyph name.
class GlyphWidthTable {
public:
    using Name = char[16];

    /// The names are sorted, and `widths` has one for each.
    constexpr GlyphWidthTable(std::span<const Name> names, const uint16_t* widths)
        : m_names(names), mp_widths(widths) {}

    /// In thousandths of an em. Nothing for a glyph that the font lacks, and for null.
    std::optional<uint16_t> Find(const char* name) const {
        const std::string_view wanted = name ? name : "";
        const auto found = std::lower_bound(m_names.begin(), m_names.end(), wanted);
        return found != m_names.end() && wanted == *found ? std::optional(mp_widths[found - m_names.begin()])
                                                          : std::nullopt;
    }

private:
    std::span<const Name> m_names;
    const uint16_t* mp_widths;
};

}  // namespace vnx::PDF::Fnt
