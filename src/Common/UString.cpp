#include "Common/UString.h"

#include <algorithm>
#include <cstdio>
#include <ostream>

#include "Common/Damage.h"
#include "Common/TextEncodings.h"
#include "Common/Unicode.h"

namespace vnx {
namespace {

constexpr std::string_view big_endian_mark = "\xFE\xFF";
constexpr std::string_view little_endian_mark = "\xFF\xFE";
constexpr std::string_view utf8_mark = "\xEF\xBB\xBF";

std::u16string DecodeBytes(std::string_view bytes, char16_t (*to_unit)(uint8_t)) {
    bytes = bytes.substr(0, bytes.find('\0'));
    std::u16string units(bytes.size(), 0);
    std::ranges::transform(bytes, units.begin(), to_unit);
    return units;
}

/// `high`: which byte of a pair is the more significant one.
std::u16string DecodePairs(std::string_view bytes, size_t high) {
    std::u16string units;
    units.reserve(bytes.size() / 2);
    for (size_t i = 0; i + 1 < bytes.size() && (bytes[i] || bytes[i + 1]); i += 2)
        units.push_back(static_cast<uint8_t>(bytes[i + high]) << 8 | static_cast<uint8_t>(bytes[i + 1 - high]));
    return units;
}

/// What is no UTF-8 after all is still shown as well as it can be.
std::u16string DecodeUtf8Or(std::string_view bytes, char16_t (*to_unit)(uint8_t)) {
    std::u16string units;
    const bool is_valid = Common::SurviveDamage([&] { units = Uni::ToUTF16Native(bytes.substr(0, bytes.find('\0'))); });
    return is_valid ? units : DecodeBytes(bytes, to_unit);
}

char16_t ToUnit(uint8_t byte) { return byte; }

std::u16string Decode(std::string_view bytes, UString::TextEncoding encoding) {
    switch (encoding) {
        case UString::e_bytes:
        case UString::e_bytes_sized:
            return DecodeBytes(bytes, ToUnit);
        case UString::e_pdftext:
            if (bytes.starts_with(big_endian_mark))
                return DecodePairs(bytes.substr(2), 0);
            if (bytes.starts_with(little_endian_mark))
                return DecodePairs(bytes.substr(2), 1);
            if (bytes.starts_with(utf8_mark))
                return DecodeUtf8Or(bytes.substr(utf8_mark.size()), Uni::PDFDocEncoding_to_CodePoint);
            if (bytes.starts_with('\0'))  // some writers forget the mark, and an empty text would have no bytes
                return DecodePairs(bytes, 0);
            [[fallthrough]];
        case UString::e_pdfdoc:
            return DecodeBytes(bytes, Uni::PDFDocEncoding_to_CodePoint);
        case UString::e_win1252:
            return DecodeBytes(bytes, Uni::Win1252_to_CodePoint);
        case UString::e_utf16be:
            return DecodePairs(bytes.substr(bytes.starts_with(big_endian_mark) ? 2 : 0), 0);
        case UString::e_utf8:
            return Uni::ToUTF16Native(bytes);
    }
    return {};
}

bool FitsPDFDocEncoding(std::u16string_view units) {
    // Their codes would be read back as a byte-order mark.
    if (units.starts_with(u"þÿ") || units.starts_with(u"ÿþ") || units.starts_with(u"ï»¿"))
        return false;
    return std::ranges::all_of(units, [](char16_t unit) { return Uni::CodePoint_to_PDFDocEncoding(unit) >= 0; });
}

int CopyOut(std::string_view bytes, char* buf, int buf_sz) {
    return static_cast<int>(buf ? bytes.copy(buf, std::max(buf_sz, 0)) : bytes.size());
}

}  // namespace

UString::UString(const char* buf, int buf_sz, TextEncoding encoding) {
    VNX_CHECK(buf, "The text is null");
    if (encoding != e_bytes && encoding != e_utf8)
        VNX_CHECK(buf_sz > -1, "Buffer size is negative");
    if (encoding == e_bytes && buf_sz < 0) {
        m_text = DecodeUtf8Or(buf, ToUnit);
        return;
    }
    m_text = Decode(buf_sz < 0 ? std::string_view(buf) : std::string_view(buf, buf_sz), encoding);
}

UString::UString(std::string_view bytes, TextEncoding encoding) : m_text(Decode(bytes, encoding)) {}

void UString::Assign(const char16_t* units, int length) {
    m_text = length < 0 ? std::u16string_view(units) : std::u16string_view(units, length);
}

UString UString::SubStr(int start, int length) const {
    return m_text.substr(start, length < 0 ? std::u16string::npos : length);
}

int UString::Find(const UString& text, int start) const {
    const size_t index = m_text.find(text.m_text, std::max(start, 0));
    return index == std::u16string::npos ? -1 : static_cast<int>(index);
}

int UString::Compare(const UString& other, int max_length) const {
    const int order = (max_length < 1 ? View() : View().substr(0, max_length)).compare(other.m_text);
    return (order > 0) - (order < 0);
}

std::string UString::ConvertToAscii() const {
    std::string ascii;
    ascii.reserve(m_text.size());
    for (const char16_t unit : m_text) {
        char escape[8];
        if (unit < 128)
            ascii.push_back(static_cast<char>(unit));
        else
            ascii.append(escape, std::snprintf(escape, sizeof escape, "\\u%04X", unit));
    }
    return ascii;
}

int UString::ConvertToAscii(char* buf, int buf_sz) const {
    int whole_items = 0;
    for (const char16_t unit : m_text) {
        const int item = unit < 128 ? 1 : 6;
        if (item > buf_sz - whole_items)
            break;
        whole_items += item;
    }
    return CopyOut(ConvertToAscii(), buf, whole_items);
}

std::string UString::ConvertToUtf8() const { return Uni::FromUTF16Native(m_text); }

int UString::ConvertToUtf8(char* buf, int buf_sz) const { return CopyOut(ConvertToUtf8(), buf, buf_sz); }

std::u32string UString::ConvertToUtf32() const {
    constexpr char32_t broken_pair = 0x81;
    std::u32string characters;
    characters.reserve(m_text.size());
    for (size_t i = 0; i < m_text.size(); ++i) {
        const char16_t unit = m_text[i];
        if (!Uni::IsHighSurrogate(unit))
            characters.push_back(unit);
        else if (const char16_t low = m_text[++i]; Uni::IsLowSurrogate(low))
            characters.push_back(Uni::CombineSurrogates(unit, low));
        else
            characters.push_back(broken_pair);
    }
    return characters;
}

int UString::ConvertToUtf32(uint32_t* buf, int buf_sz) const {
    const std::u32string characters = ConvertToUtf32();
    const int count = static_cast<int>(characters.size());
    if (buf)
        std::copy_n(characters.begin(), std::min(count, buf_sz), buf);
    return count;
}

std::string UString::ConvertToPDFText(bool force_unicode) const {
    std::string bytes;
    if (!force_unicode && FitsPDFDocEncoding(m_text)) {
        bytes.resize(m_text.size());
        std::ranges::transform(m_text, bytes.begin(), Uni::CodePoint_to_PDFDocEncoding);
        return bytes;
    }
    bytes = big_endian_mark;
    for (const char16_t unit : m_text)
        bytes.append({static_cast<char>(unit >> 8), static_cast<char>(unit)});
    return bytes;
}

int UString::ConvertToPDFText(char* buf, int buf_sz, bool force_unicode) const {
    const std::string bytes = ConvertToPDFText(force_unicode);
    return CopyOut(bytes, buf, bytes.starts_with(big_endian_mark) ? buf_sz & ~1 : buf_sz);
}

std::ostream& operator<<(std::ostream& stream, const UString& text) { return stream << text.ConvertToAscii(); }

void Common::Utf8ToPDFText(std::string& text) { text = UString::FromUtf8(text).ConvertToPDFText(); }

}  // namespace vnx
