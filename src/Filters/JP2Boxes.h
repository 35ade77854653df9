#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace vnx::Filters {

/// JP2, JPX and Motion JPEG 2000 files are made of boxes, and so are some of these.
struct JP2Box {
    std::string_view type;  ///< Empty: there was none left.
    std::span<const uint8_t> content;

    /// Takes the first off `boxes`. One that is cut off has what is there.
    static JP2Box Take(std::span<const uint8_t>& boxes);
    /// The contents of the first of that type; empty when there is none.
    static std::span<const uint8_t> Find(std::span<const uint8_t> boxes, std::string_view type);
};

}  // namespace vnx::Filters
