#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

/// The programs of the CMaps that our own fonts have.
namespace vnx::PDF::Fnt::CMapText {

struct Character {
    uint32_t code;
    int length;           ///< of the code, in bytes
    std::u16string text;  ///< empty when it isn't known
};

/// What the codes of rare characters stand for.
std::vector<Character> ListRareCodes(std::u16string_view rare_characters);

/// A /ToUnicode for the characters, which are sorted by the bytes of their codes. Ligatures are spelt out: few programs
/// that search find a word otherwise.
std::string MakeToUnicode(std::string_view name, std::span<const Character> characters);
/// A /ToUnicode by which each code of two bytes is its own character, but for `others`, which are sorted.
std::string MakeIdentityToUnicode(std::span<const Character> others = {});
/// An /Encoding by which each byte is its own CID, but for 0: that CID stands for missing characters.
std::string MakeOneByteIdentity(std::string_view name);
constexpr uint32_t e_cid_of_zero = 256;
/// An /Encoding by which the characters, which are sorted by the bytes of their codes, have these CIDs.
std::string MakeEncoding(std::string_view name, std::span<const Character> characters, std::span<const uint32_t> cids,
                         bool is_vertical);

}  // namespace vnx::PDF::Fnt::CMapText
