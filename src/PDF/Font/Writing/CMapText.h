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
/// An /Encoding by which each byte is its own CID.
std::string MakeOneByteIdentity();

}  // namespace vnx::PDF::Fnt::CMapText
