#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

/// Conversions between the encoding forms of Unicode. "Nat" is the host's byte order, "Swp" the other one.
/// Invalid input throws; overlong UTF-8 is accepted.
namespace vnx::Uni {

constexpr bool IsHighSurrogate(char32_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }
constexpr bool IsLowSurrogate(char32_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }
constexpr bool IsSurrogate(char32_t unit) { return unit >= 0xD800 && unit <= 0xDFFF; }
constexpr char32_t CombineSurrogates(char16_t high, char16_t low) {
    return 0x10000 + ((high & 0x3FFu) << 10 | (low & 0x3FFu));
}

// One character. Each returns the units written or read: 0 when there is no room, or the input ends too early.
size_t CodePoint_to_UTF8_Multi(char32_t code_point, char* out, size_t capacity);  ///< from U+0080 on
size_t CodePoint_from_UTF8_Multi(const char* in, size_t length, char32_t& code_point);
size_t CodePoint_to_UTF16Nat(char32_t code_point, char16_t* out, size_t capacity);
size_t CodePoint_to_UTF16Swp(char32_t code_point, char16_t* out, size_t capacity);
size_t CodePoint_from_UTF16Nat(const char16_t* in, size_t length, char32_t& code_point);
size_t CodePoint_from_UTF16Swp(const char16_t* in, size_t length, char32_t& code_point);

/// An encoding form in one byte order.
template <class UnitType, bool is_swapped>
struct Form {
    using Unit = UnitType;
    static constexpr bool e_is_swapped = is_swapped;
};
using UTF8 = Form<char, false>;
using UTF16Nat = Form<char16_t, false>;
using UTF16Swp = Form<char16_t, true>;
using UTF32Nat = Form<char32_t, false>;
using UTF32Swp = Form<char32_t, true>;

/// Converts whole characters until the input or the room ends, and reports how many units it read and wrote.
template <class From, class To>
void Convert(const typename From::Unit* in, size_t length, typename To::Unit* out, size_t capacity, size_t& read,
             size_t& written);

inline constexpr auto UTF8_to_UTF16Nat = Convert<UTF8, UTF16Nat>;
inline constexpr auto UTF8_to_UTF16Swp = Convert<UTF8, UTF16Swp>;
inline constexpr auto UTF8_to_UTF32Nat = Convert<UTF8, UTF32Nat>;
inline constexpr auto UTF8_to_UTF32Swp = Convert<UTF8, UTF32Swp>;
inline constexpr auto UTF16Nat_to_UTF8 = Convert<UTF16Nat, UTF8>;
inline constexpr auto UTF16Swp_to_UTF8 = Convert<UTF16Swp, UTF8>;
inline constexpr auto UTF32Nat_to_UTF8 = Convert<UTF32Nat, UTF8>;
inline constexpr auto UTF32Swp_to_UTF8 = Convert<UTF32Swp, UTF8>;
inline constexpr auto UTF16Nat_to_UTF32Nat = Convert<UTF16Nat, UTF32Nat>;
inline constexpr auto UTF16Nat_to_UTF32Swp = Convert<UTF16Nat, UTF32Swp>;
inline constexpr auto UTF16Swp_to_UTF32Nat = Convert<UTF16Swp, UTF32Nat>;
inline constexpr auto UTF16Swp_to_UTF32Swp = Convert<UTF16Swp, UTF32Swp>;
inline constexpr auto UTF32Nat_to_UTF16Nat = Convert<UTF32Nat, UTF16Nat>;
inline constexpr auto UTF32Nat_to_UTF16Swp = Convert<UTF32Nat, UTF16Swp>;
inline constexpr auto UTF32Swp_to_UTF16Nat = Convert<UTF32Swp, UTF16Nat>;
inline constexpr auto UTF32Swp_to_UTF16Swp = Convert<UTF32Swp, UTF16Swp>;

// Whole texts. These also throw when the input ends inside a character.
std::u16string ToUTF16Native(std::string_view utf8);
std::string FromUTF16Native(std::u16string_view utf16);
std::string FromUTF32Native(std::u32string_view utf32);

/// From the first byte to the last.
bool IsValidUtf8(std::string_view text);

/// U+FFFD takes the place of lone surrogates, U+FFFE and U+FFFF, which XML and HTML must not hold.
std::u16string ReplaceNonCharacters(std::u16string_view text);

/// The letters of a ligature from U+FB00 to U+FB17. Any other character gives itself: a view of the argument.
std::u16string_view DecomposeLigature(const char16_t& character);
/// The one with these letters; 0 when there is none.
char16_t FindLigature(std::u16string_view letters);

/// The GDI character set (128 Shift-JIS, 204 Russian, 1 default...) that a font needs for the text.
int GuessWindowsCharset(std::u16string_view text);

}  // namespace vnx::Uni

namespace vnx::Common {

/// Blanks, control characters and the invisible formatting characters.
constexpr bool IsUnicodeSpace(char32_t c) {
    return (c >= 0x01 && c <= 0x20) || c == 0xA0 || (c >= 0x2000 && c <= 0x200F) || (c >= 0x2028 && c <= 0x202F) ||
           (c >= 0x206A && c <= 0x206F);
}

}  // namespace vnx::Common
