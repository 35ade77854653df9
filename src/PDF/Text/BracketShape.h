#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vnx::PDF {

class Font;

/// The bracket that looks the other way; other characters stay as they are.
char16_t GetTurnedBracket(char16_t unit);

/// In text from the right, some writers tell what a bracket means, and others what it looks like: there the one that
/// opens looks like ")". Turns the text of a glyph into what it looks like.
void TellShownBracket(const Font& font, uint32_t char_code, std::u16string& text);

/// The same for the text of a span, by that of its first glyph.
void TellShownBrackets(std::u16string_view glyph_text, std::u16string& text);

}  // namespace vnx::PDF
