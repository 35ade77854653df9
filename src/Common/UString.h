#pragma once

#include <compare>
#include <cstdint>
#include <iosfwd>
#include <string>
#include <string_view>

#include "Common/Export.h"

namespace vnx {

/// The text value of every interface: UTF-16 code units, which may include zero units.
class VNX_API UString {
public:
    /// How bytes are read. All but e_utf8 stop at a zero character. Callers store these values: never renumber them.
    enum TextEncoding {
        e_bytes,       ///< one character per byte, U+0000 to U+00FF; without a size, UTF-8 where it is valid
        e_pdfdoc,      ///< PDFDocEncoding
        e_win1252,     ///< Windows-1252
        e_pdftext,     ///< UTF-16 or UTF-8 after a byte-order mark, otherwise PDFDocEncoding
        e_utf16be,     ///< with or without a byte-order mark
        e_utf8,        ///< throws on invalid data
        e_bytes_sized  ///< as e_bytes, but the size must be given
    };

    UString() = default;
    UString(const char16_t* units) : m_text(units) {}
    UString(const char16_t* units, int length) { Assign(units, length); }
    UString(std::u16string units) : m_text(std::move(units)) {}
    explicit UString(std::u16string_view units) : m_text(units) {}
    /// With e_bytes and e_utf8, a negative size means "up to the first zero byte".
    UString(const char* bytes, int size = -1, TextEncoding encoding = e_bytes);
    UString(std::string_view bytes, TextEncoding encoding);
    static UString FromUtf8(std::string_view utf8) { return {utf8, e_utf8}; }

    /// A negative length means "up to the first zero unit". `units` may point into this string.
    void Assign(const char16_t* units, int length);
    void Assign(const char* bytes) { *this = UString(bytes); }

    uint32_t GetLength() const { return static_cast<uint32_t>(m_text.size()); }
    bool Empty() const { return m_text.empty(); }
    /// Zero-terminated; good until the next change.
    const char16_t* GetBuffer() const { return m_text.c_str(); }
    std::u16string_view View() const { return m_text; }
    char16_t GetAt(size_t index) const { return m_text[index]; }
    const char16_t* begin() const { return m_text.data(); }
    const char16_t* end() const { return m_text.data() + m_text.size(); }

    void PushBack(char16_t unit) { m_text.push_back(unit); }
    void Append(std::u16string_view units) { m_text.append(units); }
    UString& operator+=(const UString& other) {
        m_text += other.m_text;
        return *this;
    }
    friend UString operator+(UString left, const UString& right) { return std::move(left += right); }

    /// A negative length takes the rest. Throws std::out_of_range when `start` lies beyond the end.
    UString SubStr(int start, int length = -1) const;
    /// The index of the first occurrence at or after `start`, or -1.
    int Find(const UString& text, int start = 0) const;

    /// -1, 0 or 1. A `max_length` of 1 or more shortens this text only, not the other.
    int Compare(const UString& other, int max_length = -1) const;
    friend bool operator==(const UString&, const UString&) = default;
    friend std::strong_ordering operator<=>(const UString&, const UString&) = default;

    // The buffer forms write no terminator. They return what they wrote, or the size needed when `buf` is null.

    /// Units from 128 on become a backslash, a "u" and four hexadecimal digits.
    std::string ConvertToAscii() const;
    int ConvertToAscii(char* buf, int buf_sz) const;
    /// Throws on a broken surrogate pair. A buffer that is too short may end within a character.
    std::string ConvertToUtf8() const;
    int ConvertToUtf8(char* buf, int buf_sz) const;
    /// A high surrogate without its partner becomes 0x81, together with the unit behind it.
    std::u32string ConvertToUtf32() const;
    /// Always returns the length of the whole conversion.
    int ConvertToUtf32(uint32_t* buf, int buf_sz) const;
    /// PDFDocEncoding where it can hold the text, otherwise FE FF and UTF-16BE.
    std::string ConvertToPDFText(bool force_unicode = false) const;
    int ConvertToPDFText(char* buf, int buf_sz, bool force_unicode = false) const;
    std::u16string ConvertToWString() const { return m_text; }

private:
    std::u16string m_text;
};

/// Writes the ConvertToAscii form.
VNX_API std::ostream& operator<<(std::ostream& stream, const UString& text);

namespace Common {

/// Rewrites UTF-8 as the bytes of a PDF text string.
VNX_API void Utf8ToPDFText(std::string& text);

}  // namespace Common
}  // namespace vnx
