#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace vnx::Filters {
class Filter;
}

namespace vnx::SDF {

class Obj;
class PDFAComplianceImpl;

/// Cuts PDF syntax into tokens: files, page content, CMaps and calculator functions alike. It makes no objects and
/// allocates nothing per token; `Parser` builds objects on top of it.
class Lexer {
public:
    enum Token {
        e_end,
        e_number,
        e_name,
        e_string,
        e_array_begin,
        e_array_end,
        e_dict_begin,
        e_dict_end,
        e_keyword,  ///< An operator, "true", "false", "null", "{", "}" or a lone ">".
    };
    static constexpr int e_eof = -1;

    Lexer() = default;
    explicit Lexer(std::span<const uint8_t> input) { SetInput(input); }
    explicit Lexer(Filters::Filter& input) { SetInput(input); }

    /// The input is borrowed. A filter is read from where it stands, and is told late how much of it was used.
    void SetInput(std::span<const uint8_t> input);
    void SetInput(Filters::Filter& input);
    /// Where to record what PDF/A forbids: `DocImpl::GetPDFAErrors`, which is null for ordinary documents. What is
    /// found is said to stand in `object`, if that is known.
    void SetPDFAErrors(PDFAComplianceImpl* errors, const Obj* object = nullptr) {
        mp_pdfa = errors;
        mp_object = object;
    }
    PDFAComplianceImpl* GetPDFAErrors() const { return mp_pdfa; }
    /// Does nothing for an ordinary document.
    void Report(int32_t pdfa_error) const;

    /// For the objects of a file, where other programs pass over such slips too: a stray ")" is then a keyword, a
    /// hexadecimal string ignores what is no digit, and whatever was never closed ends with its object.
    void SetForgiving(bool is_forgiving) { m_is_forgiving = is_forgiving; }
    bool IsForgiving() const { return m_is_forgiving; }

    /// Throws for a malformed string or a stray ")", whose bytes are consumed by then. A malformed number is 0.
    Token Next();
    double GetNumber() const { return m_number; }
    /// A decoded name or string, a keyword or a bracket; empty at the end. Good until the input is read again.
    std::string_view GetText() const { return m_text; }

    /// From the start of a span, or of a filter that can seek; else from where the filter stood at first.
    uint64_t Tell() const { return m_window_offset + static_cast<uint64_t>(mp_next - mp_begin); }
    void Seek(uint64_t position);

    int PeekByte() { return mp_next != mp_end || Refill() ? *mp_next : e_eof; }
    int GetByte() { return mp_next != mp_end || Refill() ? *mp_next++ : e_eof; }
    /// Consumes the byte if it is next.
    bool SkipByte(int byte);
    /// Consumes one CR, LF or CR LF.
    bool SkipEol();
    /// Comments too.
    void SkipWhiteSpace();
    /// Consumes the text as far as it matches, and tells whether all of it did.
    bool SkipText(std::string_view text);
    /// Moves behind the next occurrence of the word that ends by `limit`; else to that position or the end.
    bool SkipPast(std::string_view word, uint64_t limit = UINT64_MAX);

    /// The bytes that are at hand: all the rest of a span. Empty only at the end.
    std::span<const uint8_t> GetWindow();
    /// Within the window.
    void Advance(size_t count) { mp_next += count; }

private:
    bool Refill();
    Token LexDelimited();
    void LexWord();
    Token LexNumber();
    Token LexOddNumber();
    Token LexName();
    void LexEscapedName();
    Token LexLiteralString();
    bool EndsObject();
    void LexEscape();
    Token LexHexString();
    int GetHexDigit();

    const uint8_t* mp_next = nullptr;
    const uint8_t* mp_end = nullptr;
    const uint8_t* mp_begin = nullptr;
    uint64_t m_window_offset = 0;
    Filters::Filter* mp_filter = nullptr;
    PDFAComplianceImpl* mp_pdfa = nullptr;
    const Obj* mp_object = nullptr;
    bool m_is_forgiving = false;

    double m_number = 0;
    std::string_view m_text;
    std::string m_buffer;  ///< For texts that need decoding or span two windows.
};

}  // namespace vnx::SDF
