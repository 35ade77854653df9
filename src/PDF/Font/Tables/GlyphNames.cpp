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

struct MathGlyph {
    char name[20];
    char16_t unicode;
};

// What the mathematical fonts of TeX call their glyphs, where the Adobe Glyph List has no such name.
// clang-format off
constexpr MathGlyph math_glyphs[] = {
    {"Ifractur", 0x2111}, {"Rfractur", 0x211C}, {"angbracketleft", 0x27E8}, {"angbracketright", 0x27E9},
    {"arrowbothv", 0x2195}, {"arrowdblbothv", 0x21D5}, {"arrowhookleft", 0x21AA}, {"arrowhookright", 0x21A9},
    {"arrowleftbothalf", 0x21BD}, {"arrowlefttophalf", 0x21BC}, {"arrownortheast", 0x2197}, {"arrownorthwest", 0x2196},
    {"arrowrightbothalf", 0x21C1}, {"arrowrighttophalf", 0x21C0}, {"arrowsoutheast", 0x2198},
    {"arrowsouthwest", 0x2199}, {"bardbl", 0x2016}, {"ceilingleft", 0x2308}, {"ceilingright", 0x2309},
    {"circlecopyrt", 0x20DD}, {"circledivide", 0x2298}, {"circledot", 0x2299}, {"circleminus", 0x2296},
    {"contintegral", 0x222E}, {"coproduct", 0x2210}, {"diamondmath", 0x22C4}, {"epsilon1", 0x03F5},
    {"equivasymptotic", 0x224D}, {"flat", 0x266D}, {"floorleft", 0x230A}, {"floorright", 0x230B}, {"follows", 0x227B},
    {"followsequal", 0x2AB0}, {"greatermuch", 0x226B}, {"greaterorequalslant", 0x2A7E}, {"greaterorsimilar", 0x2273},
    {"hatwide", 0x02C6}, {"hatwider", 0x02C6}, {"hatwidest", 0x02C6}, {"intersectionsq", 0x2293},
    {"latticetop", 0x22A4}, {"lessmuch", 0x226A}, {"lessorequalslant", 0x2A7D}, {"lessorsimilar", 0x2272},
    {"lscript", 0x2113}, {"mapsto", 0x21A6}, {"natural", 0x266E}, {"negationslash", 0x0338}, {"owner", 0x220B},
    {"planckover2pi1", 0x210F}, {"precedesequal", 0x2AAF}, {"prime", 0x2032}, {"rho1", 0x03F1}, {"sharp", 0x266F},
    {"similarequal", 0x2243}, {"square", 0x25A1}, {"star", 0x22C6}, {"subsetsqequal", 0x2291},
    {"supersetsqequal", 0x2292}, {"tildewide", 0x02DC}, {"tildewider", 0x02DC}, {"tildewidest", 0x02DC},
    {"triangle", 0x25B3}, {"triangleinv", 0x25BD}, {"triangleleft", 0x25C1}, {"triangleright", 0x25B7},
    {"trianglerightsld", 0x25B6}, {"turnstileleft", 0x22A2}, {"turnstileright", 0x22A3}, {"unionmulti", 0x228E},
    {"unionsq", 0x2294}, {"vector", 0x20D7}, {"vextenddouble", 0x2016}, {"vextendsingle", 0x007C},
    {"visiblespace", 0x2423}, {"wreathproduct", 0x2240},
};
// clang-format on

/// The entry of a sorted table that has the key, or null.
template <class Table, class Key, class GetKey>
auto Bisect(const Table& table, Key key, GetKey get_key) {
    const auto entry = std::ranges::lower_bound(table, key, {}, get_key);
    return entry != std::end(table) && get_key(*entry) == key ? entry : nullptr;
}

char32_t FindListed(std::string_view name) {
    if (const GlyphListEntry* entry = FindGlyphListEntry(name))
        return entry->unicode[0];
    const MathGlyph* glyph =
        Bisect(math_glyphs, name, [](const MathGlyph& entry) { return std::string_view(entry.name); });
    return glyph ? glyph->unicode : 0;
}

constexpr std::string_view e_hex_digits = "0123456789ABCDEFabcdef";

/// The digits of "uni" and any number of groups of four; nothing for another name.
std::string_view GetUniDigits(std::string_view name) {
    const bool fits =
        name.starts_with("uni") && name.size() % 4 == 3 && name.find_first_not_of(e_hex_digits, 3) == name.npos;
    return fits ? name.substr(3) : "";
}

/// Without the word for its size: TeX has "parenleftbig", "parenleftBigg", "summationtext" and "summationdisplay".
std::string_view WithoutMathSize(std::string_view name) {
    for (const std::string_view size : {"big", "Big", "bigg", "Bigg", "text", "display"})
        if (name.ends_with(size))
            return name.substr(0, name.size() - size.size());
    return name;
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
    if (const char32_t listed = FindListed(name))
        return listed;
    if (const char32_t listed = FindListed(WithoutMathSize(name)))
        return listed;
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
