#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace vnx::SDF {
class Obj;
}

namespace vnx::pdf2xps {

/// What a converter has used of one PDF font, and so what the font that it writes must hold. See PDF2XPSFontMap.
struct XPSFont {
    struct CharRecord {
        uint32_t glyph_index = 0;
        std::u16string text;     ///< never empty
        char16_t cmap_code = 0;  ///< by which the written font gives the glyph; U+FFFD for none
        int code_length = 1;     ///< the bytes that the code takes in a string

        /// Whether a page must write the cmap code to show the glyph, for which the text won't do.
        bool IsSubstituted() const { return text.size() != 1 || text[0] != cmap_code; }
    };

    uint32_t index = 0;  ///< the font's number in its conversion
    std::map<uint32_t, CharRecord> chars;
    std::vector<uint32_t> first_use_order;  ///< the character codes

    SDF::Obj* font_dict = nullptr;
    bool keeps_program = false;  ///< the embedded file is written as it is, and glyph indices are its own
    bool is_closed = false;      ///< it takes no more characters
    std::set<char16_t> used_cmap_codes;
    char16_t last_private_code = 0xF900;  ///< none from here up to U+F8FF is free

    /// Such a font has procedures in place of outlines, so no font can be written for it.
    bool IsType3() const;
};

}  // namespace vnx::pdf2xps
