#pragma once

#include <cstdint>
#include <string_view>

namespace vnx::PDF {
class Font;
}

/// What documents take for granted of the fonts of Windows, which they often don't embed.
namespace vnx::PDF::Fnt {

/// The character that the glyph of this index shows in Arial, Times New Roman and most other TrueType text fonts.
/// 0 where they differ.
char32_t GuessCharacterOfGlyph(uint32_t glyph_index);
/// A composite font that is neither embedded nor described is drawn by its glyph indices. 0 where these tell nothing,
/// or where a table leads to them, and for other fonts.
char32_t GetDrawnCharacter(const Font& font, uint32_t char_code);

/// Symbol fonts keep their pictures at the places of letters, or from U+F000 on. This gives the Unicode character for
/// such a place, or 0 when it knows none. Of other fonts it returns `character`. The name is in lower case.
char32_t TranslateSymbol(std::string_view font_name, char32_t character);

}  // namespace vnx::PDF::Fnt
