#include "PDF/Font/Writing/CMapText.h"

#include <algorithm>
#include <utility>

#include "Common/Unicode.h"
#include "PDF/Font/RareCharacters.h"

namespace vnx::PDF::Fnt::CMapText {
namespace {

/// The format allows no more in one section.
constexpr size_t e_max_section_lines = 100;

std::string ToHex(uint32_t value, int bytes) {
    std::string digits;
    for (int shift = 8 * bytes - 4; shift >= 0; shift -= 4)
        digits += "0123456789ABCDEF"[value >> shift & 15];
    return digits;
}

std::string ToHex(std::u16string_view text) {
    std::string digits;
    for (const char16_t unit : text)
        digits += ToHex(unit, 2);
    return digits;
}

std::string MakeSections(const std::string& kind, std::span<const std::string> lines) {
    std::string text;
    while (!lines.empty()) {
        const size_t count = std::min(lines.size(), e_max_section_lines);
        text += std::to_string(count) + " begin" + kind + "\n";
        for (const std::string& line : lines.first(count))
            text += line + "\n";
        text += "end" + kind + "\n\n";
        lines = lines.subspan(count);
    }
    return text;
}

std::string MakeSection(const std::string& kind, const std::string& line) { return MakeSections(kind, {&line, 1}); }

std::string MakeProgram(const std::string& registry, std::string_view name, int type, const std::string& body) {
    return "/CIDInit /ProcSet findresource begin\n\n12 dict begin\n\nbegincmap\n\n"
           "/CIDSystemInfo 3 dict dup begin\n  /Registry (" +
           registry +
           ") def\n  /Ordering (Identity) def\n"
           "  /Supplement 0 def\nend def\n\n/CMapName /" +
           std::string(name) + " def\n/CMapType " + std::to_string(type) + " def\n" + body +
           "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n\n%%EndResource\n%%EOF\n";
}

/// One range for each run of codes of one length. Ranges hold byte by byte, so all but the first byte are left open.
std::vector<std::string> MakeCodeSpaces(std::span<const Character> characters) {
    std::vector<std::string> ranges;
    for (auto first = characters.begin(); first != characters.end();) {
        const int length = first->length;
        const auto end = std::find_if(first, characters.end(), [&](const Character& c) { return c.length != length; });
        const uint32_t open_bytes = (1u << 8 * (length - 1)) - 1;
        ranges.push_back('<' + ToHex(first->code & ~open_bytes, length) + "> <" +
                         ToHex(end[-1].code | open_bytes, length) + ">");
        first = end;
    }
    return ranges;
}

}  // namespace

std::vector<Character> ListRareCodes(std::u16string_view rare_characters) {
    std::vector<Character> codes;
    for (size_t i = 0; i + 1 < rare_characters.size(); i += 2)
        codes.push_back(
            {static_cast<uint32_t>(e_first_rare_code + i / 2), 2, std::u16string(rare_characters.substr(i, 2))});
    return codes;
}

std::string MakeToUnicode(std::string_view name, std::span<const Character> characters) {
    std::vector<std::string> lines;
    for (const Character& character : characters) {
        std::string units;
        for (const char16_t unit : character.text)
            for (const char16_t letter : Uni::DecomposeLigature(unit))
                units += ToHex(letter, 2);
        if (!units.empty())
            lines.push_back('<' + ToHex(character.code, character.length) + "> <" + units + ">");
    }
    return MakeProgram("Gelvane", name, 2,
                       MakeSections("codespacerange", MakeCodeSpaces(characters)) + MakeSections("bfchar", lines));
}

std::string MakeIdentityToUnicode(std::span<const Character> others) {
    std::vector<std::string> ranges, pairs;
    const auto add_range = [&](uint32_t first, uint32_t end) {
        if (first < end)
            ranges.push_back('<' + ToHex(first, 2) + "> <" + ToHex(end - 1, 2) + "> <" + ToHex(first, 2) + '>');
    };
    uint32_t next = 0;
    for (const Character& other : others) {
        add_range(std::exchange(next, other.code + 1), other.code);
        pairs.push_back('<' + ToHex(other.code, 2) + "> <" + ToHex(other.text) + '>');
    }
    add_range(next, 0x10000);
    return MakeProgram("Adobe", "Adobe-Identity-UCS", 2,
                       MakeSection("codespacerange", "<0000> <FFFF>") + MakeSections("bfrange", ranges) +
                           MakeSections("bfchar", pairs));
}

std::string MakeOneByteIdentity(std::string_view name) {
    return MakeProgram("Gelvane", name, 1,
                       "/WMode 0 def\n" + MakeSection("codespacerange", "<00> <FF>") +
                           MakeSection("cidrange", "<01> <ff> 1") +
                           MakeSection("cidchar", "<00> " + std::to_string(e_cid_of_zero)));
}

std::string MakeEncoding(std::string_view name, std::span<const Character> characters, std::span<const uint32_t> cids,
                         bool is_vertical) {
    std::vector<std::string> lines;
    for (size_t i = 0; i < characters.size(); ++i)
        lines.push_back('<' + ToHex(characters[i].code, characters[i].length) + "> " + std::to_string(cids[i]));
    return MakeProgram("Gelvane", name, 1,
                       "/WMode " + std::to_string(is_vertical) + " def\n" +
                           MakeSections("codespacerange", MakeCodeSpaces(characters)) + MakeSections("cidchar", lines));
}

}  // namespace vnx::PDF::Fnt::CMapText
