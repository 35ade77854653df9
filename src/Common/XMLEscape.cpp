#include "Common/XMLEscape.h"

#include <cstdio>

#include "Common/Unicode.h"

namespace vnx::Common {
namespace {

/// Null for a character that is no markup.
const char* EntityOf(char32_t character) {
    switch (character) {
        case '"':
            return "&quot;";
        case '&':
            return "&amp;";
        case '<':
            return "&lt;";
        case '>':
            return "&gt;";
    }
    return nullptr;
}

std::string Reference(char32_t character, int digits) {
    char text[16];
    return {text, text + std::snprintf(text, sizeof text, "&#x%0*X;", digits, static_cast<unsigned>(character))};
}

bool IsAllowed(char32_t c) {
    return c < 0x20 ? c == '\t' || c == '\n' || c == '\r' : !Uni::IsSurrogate(c) && c != 0xFFFE && c != 0xFFFF;
}

/// The characters of the text, with a tab for each that XML forbids.
std::u32string AllowedCharacters(const UString& text) {
    std::u32string characters;
    characters.reserve(text.GetLength());
    for (const char16_t* unit = text.begin(); unit != text.end(); ++unit) {
        char32_t character = *unit;
        if (Uni::IsHighSurrogate(unit[0]) && Uni::IsLowSurrogate(unit[1])) {
            character = Uni::CombineSurrogates(unit[0], unit[1]);
            ++unit;
        }
        characters.push_back(IsAllowed(character) ? character : '\t');
    }
    return characters;
}

}  // namespace

std::string XMLEscapeChar(char32_t character) {
    if (const char* entity = EntityOf(character))
        return entity;
    if (character >= 0x20 && character <= 0x7E)
        return {static_cast<char>(character)};
    return Reference(character, character >= 0xFFFF ? 6 : character >= 0xFF ? 4 : 2);
}

std::string XMLEscape(std::string_view bytes) {
    std::string escaped;
    for (const uint8_t byte : bytes)
        escaped += XMLEscapeChar(byte);
    return escaped;
}

std::string XMLEscape(const UString& text) {
    std::string escaped;
    for (const char16_t unit : text)
        escaped += XMLEscapeChar(unit);
    return escaped;
}

std::string XMLEscapeCodePoints(const UString& text) {
    std::string escaped;
    for (const char32_t character : AllowedCharacters(text))
        escaped += character > 0xFFFF ? Reference(character, 1) : XMLEscapeChar(character);
    return escaped;
}

std::string UStringToUtf8(const UString& text) { return Uni::FromUTF32Native(AllowedCharacters(text)); }

std::string XMLEscapeUtf8(std::string_view utf8) {
    std::string escaped;
    escaped.reserve(utf8.size());
    for (const uint8_t byte : utf8) {
        if (const char* entity = EntityOf(byte))
            escaped += entity;
        else
            escaped += IsAllowed(byte) ? static_cast<char>(byte) : '\t';
    }
    return escaped;
}

}  // namespace vnx::Common
