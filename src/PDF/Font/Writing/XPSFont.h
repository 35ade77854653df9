#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace vnx::pdf2xps {

/// What a converter has used of one PDF font, and so what the font that it writes must hold.
struct XPSFont {
    struct CharRecord {
        uint32_t glyph_index = 0;
        std::u16string text;
        char16_t cmap_code = 0;  ///< by which the written font gives the glyph; U+FFFD for none
    };

    uint32_t index = 0;  ///< the font's number in its conversion
    std::map<uint32_t, CharRecord> chars;
    std::vector<uint32_t> first_use_order;  ///< the character codes
};

}  // namespace vnx::pdf2xps
