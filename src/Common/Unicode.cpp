#include "Common/Unicode.h"

#include <algorithm>
#include <bit>

#include "Common/Exception.h"

namespace vnx::Uni {
namespace {

constexpr char32_t e_last_code_point = 0x10FFFF;

/// Between the form's byte order and the host's, in either direction.
template <class Form>
typename Form::Unit InOrder(char32_t unit) {
    if constexpr (!Form::e_is_swapped)
        return unit;
    else if constexpr (sizeof(typename Form::Unit) == 2)
        return __builtin_bswap16(unit);
    else
        return __builtin_bswap32(unit);
}

// Read and Write take one character, and there is at least one unit of input or room.

template <class Form>
size_t Read(const char* in, size_t length, char32_t& code_point) {
    code_point = static_cast<uint8_t>(*in);
    return code_point < 0x80 ? 1 : CodePoint_from_UTF8_Multi(in, length, code_point);
}

template <class Form>
size_t Read(const char16_t* in, size_t length, char32_t& code_point) {
    const char16_t high = InOrder<Form>(in[0]);
    code_point = high;
    if (!IsSurrogate(high))
        return 1;
    VNX_CHECK(IsHighSurrogate(high), "Bad UTF16 - leading low surrogate");
    if (length < 2)
        return 0;
    const char16_t low = InOrder<Form>(in[1]);
    VNX_CHECK(IsLowSurrogate(low), "Bad UTF16 - missing low surrogate");
    code_point = CombineSurrogates(high, low);
    return 2;
}

template <class Form>
size_t Read(const char32_t* in, size_t, char32_t& code_point) {
    code_point = InOrder<Form>(*in);
    return 1;
}

template <class Form>
size_t Write(char32_t code_point, char* out, size_t capacity) {
    if (code_point >= 0x80)
        return CodePoint_to_UTF8_Multi(code_point, out, capacity);
    *out = static_cast<char>(code_point);
    return 1;
}

template <class Form>
size_t Write(char32_t code_point, char16_t* out, size_t capacity) {
    if (code_point <= 0xFFFF) {
        *out = InOrder<Form>(code_point);
        return 1;
    }
    VNX_CHECK(code_point <= e_last_code_point,
              Form::e_is_swapped ? "Bad UTF32 - out of range" : "UTF32 codepoint is out of range");
    if (capacity < 2)
        return 0;
    out[0] = InOrder<Form>(0xD800 + ((code_point - 0x10000) >> 10));
    out[1] = InOrder<Form>(0xDC00 + (code_point & 0x3FF));
    return 2;
}

template <class Form>
size_t Write(char32_t code_point, char32_t* out, size_t) {
    *out = InOrder<Form>(code_point);
    return 1;
}

template <class Form>
size_t WriteUTF16(char32_t code_point, char16_t* out, size_t capacity) {
    if (capacity == 0)
        return 0;
    VNX_CHECK(!IsSurrogate(code_point), "Bad UTF32 - surrogate code point");
    return Write<Form>(code_point, out, capacity);
}

/// `growth`: the most units of output that one unit of input can give.
template <class From, class To>
auto ConvertText(std::basic_string_view<typename From::Unit> in, size_t growth) {
    std::basic_string<typename To::Unit> out(in.size() * growth, 0);
    size_t read = 0, written = 0;
    Convert<From, To>(in.data(), in.size(), out.data(), out.size(), read, written);
    VNX_CHECK(read == in.size(), "Incomplete Unicode at end of string");
    out.resize(written);
    return out;
}

}  // namespace

size_t CodePoint_to_UTF8_Multi(char32_t code_point, char* out, size_t capacity) {
    VNX_CHECK(code_point <= e_last_code_point, "UTF32 codepoint is out of range");
    VNX_CHECK(!IsSurrogate(code_point), "Bad UTF32 codepoint");
    const size_t count = code_point < 0x800 ? 2 : code_point < 0x10000 ? 3 : 4;
    if (capacity < count)
        return 0;
    for (size_t i = count - 1; i > 0; --i, code_point >>= 6)
        out[i] = static_cast<char>(0x80 | (code_point & 0x3F));
    out[0] = static_cast<char>(0xFF00 >> count | code_point);
    return count;
}

size_t CodePoint_from_UTF8_Multi(const char* in, size_t length, char32_t& code_point) {
    if (length == 0)
        return 0;
    const size_t count = std::countl_one(static_cast<uint8_t>(in[0]));
    VNX_CHECK(count >= 2 && count <= 4, "Invalid UTF8 sequence length");
    if (length < count)
        return 0;
    code_point = in[0] & (0x7F >> count);
    for (size_t i = 1; i < count; ++i) {
        VNX_CHECK((in[i] & 0xC0) == 0x80, "Invalid UTF8 data");
        code_point = code_point << 6 | (in[i] & 0x3F);
    }
    VNX_CHECK(!IsSurrogate(code_point), "Bad UTF8 code point");
    VNX_CHECK(code_point <= e_last_code_point, "UTF8 codepoint is out of range");
    return count;
}

size_t CodePoint_to_UTF16Nat(char32_t code_point, char16_t* out, size_t capacity) {
    return WriteUTF16<UTF16Nat>(code_point, out, capacity);
}

size_t CodePoint_to_UTF16Swp(char32_t code_point, char16_t* out, size_t capacity) {
    return WriteUTF16<UTF16Swp>(code_point, out, capacity);
}

size_t CodePoint_from_UTF16Nat(const char16_t* in, size_t length, char32_t& code_point) {
    return length ? Read<UTF16Nat>(in, length, code_point) : 0;
}

size_t CodePoint_from_UTF16Swp(const char16_t* in, size_t length, char32_t& code_point) {
    return length ? Read<UTF16Swp>(in, length, code_point) : 0;
}

template <class From, class To>
void Convert(const typename From::Unit* in, size_t length, typename To::Unit* out, size_t capacity, size_t& read,
             size_t& written) {
    size_t in_at = 0, out_at = 0;
    while (in_at < length && out_at < capacity) {
        char32_t code_point = 0;
        const size_t taken = Read<From>(in + in_at, length - in_at, code_point);
        const size_t given = taken ? Write<To>(code_point, out + out_at, capacity - out_at) : 0;
        if (given == 0)
            break;
        in_at += taken;
        out_at += given;
    }
    read = in_at;
    written = out_at;
}

#define VNX_CONVERT_BOTH_WAYS(A, B)                                                          \
    template void Convert<A, B>(const A::Unit*, size_t, B::Unit*, size_t, size_t&, size_t&); \
    template void Convert<B, A>(const B::Unit*, size_t, A::Unit*, size_t, size_t&, size_t&)
VNX_CONVERT_BOTH_WAYS(UTF8, UTF16Nat);
VNX_CONVERT_BOTH_WAYS(UTF8, UTF16Swp);
VNX_CONVERT_BOTH_WAYS(UTF8, UTF32Nat);
VNX_CONVERT_BOTH_WAYS(UTF8, UTF32Swp);
VNX_CONVERT_BOTH_WAYS(UTF16Nat, UTF32Nat);
VNX_CONVERT_BOTH_WAYS(UTF16Nat, UTF32Swp);
VNX_CONVERT_BOTH_WAYS(UTF16Swp, UTF32Nat);
VNX_CONVERT_BOTH_WAYS(UTF16Swp, UTF32Swp);

std::u16string ToUTF16Native(std::string_view utf8) { return ConvertText<UTF8, UTF16Nat>(utf8, 1); }

std::string FromUTF16Native(std::u16string_view utf16) { return ConvertText<UTF16Nat, UTF8>(utf16, 3); }

std::string FromUTF32Native(std::u32string_view utf32) { return ConvertText<UTF32Nat, UTF8>(utf32, 4); }

bool IsValidUtf8(std::string_view text) {
    try {
        while (!text.empty()) {
            char32_t character = 0;
            const bool is_ascii = static_cast<uint8_t>(text[0]) < 0x80;
            const size_t length = is_ascii ? 1 : CodePoint_from_UTF8_Multi(text.data(), text.size(), character);
            if (length == 0)
                return false;
            text.remove_prefix(length);
        }
    } catch (const Common::Exception&) {
        return false;
    }
    return true;
}

std::u16string ReplaceNonCharacters(std::u16string_view text) {
    std::u16string result(text);
    for (size_t i = 0; i < result.size(); ++i) {
        if (IsHighSurrogate(result[i]) && IsLowSurrogate(result[i + 1]))  // at the end that is the terminator
            ++i;
        else if (IsSurrogate(result[i]) || result[i] >= 0xFFFE)
            result[i] = 0xFFFD;
    }
    return result;
}

std::u16string_view DecomposeLigature(const char16_t& character) {
    static constexpr const char16_t* latin[] = {u"ff", u"fi", u"fl", u"ffi", u"ffl", u"ſt", u"st"};
    static constexpr const char16_t* armenian[] = {u"մն", u"մե", u"մի", u"վն", u"մխ"};
    if (character >= 0xFB00 && character <= 0xFB06)
        return latin[character - 0xFB00];
    if (character >= 0xFB13 && character <= 0xFB17)
        return armenian[character - 0xFB13];
    return {&character, 1};
}

char16_t FindLigature(std::u16string_view letters) {
    for (char16_t ligature = 0xFB00; letters.size() > 1 && ligature <= 0xFB17; ++ligature)
        if (DecomposeLigature(ligature) == letters)
            return ligature;
    return 0;
}

int GuessWindowsCharset(std::u16string_view text) {
    using namespace std::string_view_literals;
    // The first rule that any character meets decides. A rule has single letters, or blocks as first and last unit.
    static constexpr struct {
        int charset;
        std::u16string_view blocks, letters;
    } rules[] = {
  // clang-format off
        {0, u"\uE000\uF8FF\uFFF0\xFFFF", u""},                // private use and specials
        {129, u"\uAC00\uD7AF\u3130\u318F", u""},              // Hangul
        {136, u"\u3100\u312F\u31A0\u31BF", u""},              // Bopomofo: Big5
        {128, u"\u2F00\u2FDF\u3000\u30FF\u31F0\u4DBF", u""},  // kana and ideographs: Shift-JIS
        {128, u"\u4E00\u9FFF\uF900\uFAFF\uFE30\uFE4F", u""},
        {177, u"\u0590\u05FF", u""},                        // Hebrew
        {204, u"\u0400\u04FF", u""},                        // Cyrillic
        {178, u"\u0600\u06FF", u""},                        // Arabic
        {161, u"\u0370\u03FF", u""},                        // Greek
        {222, u"\u0E00\u0E7F", u""},                        // Thai
        {163, u"", u"ƠơƯư\u0300\u0301\u0303\u0309\u0323"},  // Vietnamese
        {238, u"", u"ĎďĚěĹĺĽľŇňŐőŔŕŘřŚśŞşŢţŤťŮůŰű"},        // East European
        {162, u"", u"ĞğİıŞş"},                              // Turkish
        {186, u"", u"ĀāĒēĖėĢģĪīĮįĶķĻļŅņŌōŖŗŚśŪūŲų"},        // Baltic
        {1, u"\0\u017F\u02B0\u02FF\u2000\u206F"sv, u""},    // Latin, punctuation and symbols: the default
        {1, u"\u20A0\u20CF\u2100\u214F", u""},
  // clang-format on
    };
    for (const auto& rule : rules) {
        const auto meets_rule = [&rule](char16_t unit) {
            for (size_t i = 0; i < rule.blocks.size(); i += 2)
                if (unit >= rule.blocks[i] && unit <= rule.blocks[i + 1])
                    return true;
            return rule.letters.find(unit) != std::u16string_view::npos;
        };
        if (std::ranges::any_of(text, meets_rule))
            return rule.charset;
    }
    return 0;
}

}  // namespace vnx::Uni
