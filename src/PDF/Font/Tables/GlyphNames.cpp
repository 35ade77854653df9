#include "PDF/Font/Tables/GlyphNames.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

#include "Common/Unicode.h"

namespace vnx::PDF::Fnt {

#include "PDF/Font/Tables/Encodings.inc"

namespace {

struct Dingbat {
    char name[6];
    char16_t unicode;
};

struct Variant {
    char16_t private_use, plain;
};

#include "PDF/Font/Tables/GlyphList.inc"

/// The entry of a sorted table that has the key, or null.
template <class Table, class Key, class GetKey>
auto Bisect(const Table& table, Key key, GetKey get_key) {
    const auto entry = std::ranges::lower_bound(table, key, {}, get_key);
    return entry != std::end(table) && get_key(*entry) == key ? entry : nullptr;
}

constexpr std::string_view e_hex_digits = "0123456789ABCDEFabcdef";

/// The digits of "uni" and any number of groups of four; nothing for another name.
std::string_view GetUniDigits(std::string_view name) {
    const bool fits =
        name.starts_with("uni") && name.size() % 4 == 3 && name.find_first_not_of(e_hex_digits, 3) == name.npos;
    return fits ? name.substr(3) : "";
}

char32_t ParseCodePoint(std::string_view digits) {
    uint32_t value = 0;
    if (digits.find_first_not_of(e_hex_digits) == digits.npos)
        std::from_chars(digits.begin(), digits.end(), value, 16);
    return value <= 0x10FFFF && !Uni::IsSurrogate(value) ? value : 0;
}

}  // namespace

std::optional<uint8_t> FindCode(const GlyphNames& encoding, std::string_view name) {
    for (size_t code = 0; code < encoding.size(); ++code)
        if (encoding[code] && name.starts_with(encoding[code][0]) && name == encoding[code])
            return code;
    return std::nullopt;
}

bool IsStandardLatinGlyphName(const char* name) {
    return name && (FindCode(win_ansi_encoding, name) || FindCode(mac_roman_encoding, name) ||
                    FindCode(standard_encoding, name) || std::string_view(name) == "minus");
}

const char* GlyphListEntry::GetName() const { return glyph_list_names + name_offset; }

const GlyphListEntry* FindGlyphListEntry(std::string_view name) {
    return Bisect(glyph_list, name, [](const GlyphListEntry& entry) { return std::string_view(entry.GetName()); });
}

const char* FindGlyphName(char32_t unicode) {
    static const auto* const names = [] {
        auto* map = new std::unordered_map<char32_t, const char*>;
        for (const GlyphListEntry& entry : glyph_list)
            map->emplace(entry.unicode[0], entry.GetName());
        return map;
    }();
    const auto found = names->find(unicode);
    return found == names->end() ? nullptr : found->second;
}

char16_t FindDingbat(std::string_view name) {
    const Dingbat* dingbat = Bisect(dingbats, name, [](const Dingbat& entry) { return std::string_view(entry.name); });
    return dingbat ? dingbat->unicode : 0;
}

char32_t GlyphNameToUnicode(std::string_view name) {
    if (const GlyphListEntry* entry = FindGlyphListEntry(name))
        return entry->unicode[0];
    if (const std::string_view digits = GetUniDigits(name); digits.size() == 4)
        return ParseCodePoint(digits);
    return name.size() >= 5 && name.size() <= 7 && name[0] == 'u' ? ParseCodePoint(name.substr(1)) : 0;
}

bool IsLigatureName(std::string_view name) { return name.find('_') != name.npos || GetUniDigits(name).size() > 4; }

std::u16string DecomposeLigature(std::string_view name) {
    std::u32string characters;
    for (size_t begin = 0; begin <= name.size();) {
        const std::string_view part = name.substr(begin, name.find('_', begin) - begin);
        const std::string_view digits = GetUniDigits(part);
        for (size_t i = 0; i < digits.size(); i += 4)
            characters += ParseCodePoint(digits.substr(i, 4));
        if (digits.empty())
            characters += GlyphNameToUnicode(part);
        begin += part.size() + 1;
    }

    std::u16string text;
    for (const char32_t character : characters) {
        if (character == 0)
            return {};
        char16_t units[2];
        text.append(units, Uni::CodePoint_to_UTF16Nat(RemapCorporateUse(character), units, 2));
    }
    return text;
}

char32_t RemapCorporateUse(char32_t unicode) {
    if (unicode < variants[0].private_use)
        return unicode;
    const Variant* variant =
        Bisect(variants, unicode, [](const Variant& entry) { return char32_t{entry.private_use}; });
    return variant ? variant->plain : unicode;
}

}  // namespace vnx::PDF::Fnt
