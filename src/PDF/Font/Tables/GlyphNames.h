#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// What glyph names mean: the encodings that list them, and the Adobe Glyph List.
namespace vnx::PDF::Fnt {

/// The name of each one-byte code; null where there is none.
using GlyphNames = std::array<const char*, 256>;

extern const GlyphNames standard_encoding;
extern const GlyphNames win_ansi_encoding;
/// Completed to the whole Mac OS Roman set.
extern const GlyphNames mac_roman_encoding;
extern const GlyphNames mac_expert_encoding;
extern const GlyphNames symbol_encoding;
extern const GlyphNames zapf_dingbats_encoding;

/// The lowest code that has the name.
std::optional<uint8_t> FindCode(const GlyphNames& encoding, std::string_view name);
/// Whether every Latin text font can be expected to have the glyph. False for null.
bool IsStandardLatinGlyphName(const char* name);

struct GlyphListEntry {
    const char* GetName() const;

    uint32_t name_offset;  ///< not a pointer, so that loading the library has 4,281 fewer to relocate
    char16_t unicode[4];   ///< filled up with zeros
};

/// Null unless the list has exactly that name.
const GlyphListEntry* FindGlyphListEntry(std::string_view name);
/// The first name in the list that stands for the character, or null.
const char* FindGlyphName(char32_t unicode);
/// The character of a glyph of the font ZapfDingbats, or 0.
char16_t FindDingbat(std::string_view name);
/// The character of a name in the list or in TeX's symbol fonts, or of the forms "uni20AC" and "u1F600"; else 0.
char32_t GlyphNameToUnicode(std::string_view name);
/// Whether the name has the form of one for several characters: "T_h", "uni0644_uni0627" or "uni06440627".
bool IsLigatureName(std::string_view name);
/// The characters of such a name; nothing when one of them isn't known.
std::u16string DecomposeLigature(std::string_view name);

/// The plain character for Adobe's private code point of a small capital, an old-style figure or the like.
/// Any other character is returned as it is.
char32_t RemapCorporateUse(char32_t unicode);

}  // namespace vnx::PDF::Fnt
