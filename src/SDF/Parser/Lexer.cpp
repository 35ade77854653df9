#include "SDF/Parser/Lexer.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "Common/NumberText.h"
#include "Common/Unicode.h"
#include "Filters/Filter.h"
#include "SDF/PDFA/PDFAComplianceImpl.h"
#include "SDF/Parser/CharClass.h"

namespace vnx::SDF {
namespace {

using namespace CharClass;

/// So many digits are exact in a double, which makes one division the correctly rounded result.
constexpr ptrdiff_t e_max_exact_digits = 15;
constexpr std::string_view e_object_end = "endobj";
constexpr double e_powers_of_ten[] = {1e0, 1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                      1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};

void CheckName(const Lexer& lexer, std::string_view name) {
    if (name.size() > 127)
        lexer.Report(PDFA::e_PDFA1_12_3);
    if (!lexer.GetPDFAErrors()->IsPDFA1() && !Uni::IsValidUtf8(name))
        lexer.Report(PDFA::e_PDFA1_8_7);
}

void CheckString(const Lexer& lexer, std::string_view text) {
    if (text.size() > lexer.GetPDFAErrors()->GetMaxStringSize())
        lexer.Report(PDFA::e_invalid_structure);
}

/// Real numbers are limited on their own: 40000 is an integer and may stand where 40000.0 may not.
void CheckReal(const Lexer& lexer, std::string_view text) {
    constexpr double e_largest = 3.403e38, e_smallest = 1.175e-38;
    const double size = std::abs(Common::TakeNumber(text).value_or(0));
    if (lexer.GetPDFAErrors()->IsPDFA1() ? size > 32767 : size > e_largest || (size > 0 && size < e_smallest))
        lexer.Report(PDFA::e_invalid_structure);
}

/// Where another keyword begins in a word, as in "3endobj", "4 0R" and "4 0obj"; npos for none.
size_t FindKeywordWithin(std::string_view word) {
    if (const size_t end = word.find(e_object_end, 1); end != word.npos)
        return end;
    const size_t start = IsDigit(static_cast<uint8_t>(word.front())) ? word.find_first_of("Ro") : word.npos;
    return start != word.npos && (word.substr(start) == "R" || word.substr(start) == "obj") ? start : word.npos;
}

/// It may have more digits than we read.
bool IsReal(std::string_view text) {
    text.remove_prefix(text.starts_with('-') || text.starts_with('+') ? 1 : 0);
    return std::ranges::count(text, '.') == 1 && text.find_first_not_of(".0123456789") == std::string_view::npos;
}

/// Some producers print "--5" for -5, and "7.0-3" for about 7. Anything else is 0.
double ReadMisprintedNumber(std::string_view text) {
    text.remove_prefix(text.starts_with("--") ? 1 : 0);
    double value = 0;
    return Common::AsciiToDouble(std::string(text.substr(0, text.find('-', 1))).c_str(), value) ? value : 0;
}

}  // namespace

void Lexer::Report(int32_t pdfa_error) const {
    if (mp_pdfa)
        mp_pdfa->AddErrorRef(pdfa_error, mp_object);
}

void Lexer::SetInput(std::span<const uint8_t> input) {
    mp_filter = nullptr;
    mp_begin = mp_next = input.data();
    mp_end = input.data() + input.size();
    m_window_offset = 0;
    m_text = {};
}

void Lexer::SetInput(Filters::Filter& input) {
    SetInput(std::span<const uint8_t>());
    mp_filter = &input;
    m_window_offset = input.CanSeek() ? static_cast<uint64_t>(input.Tell()) : 0;
}

bool Lexer::Refill() {
    if (!mp_filter)
        return false;
    const auto used = static_cast<size_t>(mp_end - mp_begin);
    mp_begin = mp_next = mp_end = nullptr;
    m_window_offset += used;
    if (used > 0)
        mp_filter->Consume(used);

    const size_t size = mp_filter->Size();
    if (size == 0)
        return false;
    mp_begin = mp_next = mp_filter->Begin();
    mp_end = mp_begin + size;
    return true;
}

void Lexer::Seek(uint64_t position) {
    if (position >= m_window_offset && position - m_window_offset <= static_cast<uint64_t>(mp_end - mp_begin)) {
        mp_next = mp_begin + (position - m_window_offset);
    } else if (!mp_filter) {
        mp_next = mp_end;
    } else {
        mp_filter->Seek(static_cast<int64_t>(position));
        mp_begin = mp_next = mp_end = nullptr;
        m_window_offset = position;
    }
}

std::span<const uint8_t> Lexer::GetWindow() {
    PeekByte();
    return {mp_next, mp_end};
}

bool Lexer::SkipByte(int byte) {
    if (PeekByte() != byte)
        return false;
    ++mp_next;
    return true;
}

bool Lexer::SkipEol() {
    const bool has_cr = SkipByte('\r');
    return SkipByte('\n') || has_cr;
}

bool Lexer::SkipText(std::string_view text) {
    return std::ranges::all_of(text, [this](uint8_t c) { return SkipByte(c); });
}

bool Lexer::SkipPast(std::string_view word, uint64_t limit) {
    size_t matched = 0;
    while (PeekByte() != e_eof && Tell() < limit) {
        const auto size = static_cast<size_t>(std::min<uint64_t>(mp_end - mp_next, limit - Tell()));
        if (matched == 0 && size >= 2 * word.size()) {
            const void* found = memmem(mp_next, size, word.data(), word.size());
            mp_next = found ? static_cast<const uint8_t*>(found) : mp_next + size - word.size();
        }
        // Byte by byte for the word itself and across the seam of two windows.
        const char c = static_cast<char>(*mp_next++);
        const std::string_view seen = word.substr(0, matched);
        for (++matched; matched > 0; --matched)
            if (word[matched - 1] == c && seen.ends_with(word.substr(0, matched - 1)))
                break;
        if (matched == word.size())
            return true;
    }
    return false;
}

void Lexer::SkipWhiteSpace() {
    bool is_in_comment = false;
    do {
        for (const uint8_t* next = mp_next; next != mp_end; ++next) {
            if (is_in_comment) {
                is_in_comment = !IsEol(*next);
            } else if (*next == '%') {
                is_in_comment = true;
            } else if (!IsWhiteSpace(*next)) {
                mp_next = next;
                return;
            }
        }
        mp_next = mp_end;
    } while (Refill());
}

Lexer::Token Lexer::Next() {
    const uint8_t* next = mp_next;
    while (next != mp_end && IsWhiteSpace(*next))
        ++next;
    mp_next = next;
    if (next == mp_end || *next == '%') [[unlikely]] {
        SkipWhiteSpace();
        if (mp_next == mp_end) {
            m_text = {};
            return e_end;
        }
    }

    const uint8_t first = *mp_next;
    if (IsDigit(first) || first == '-' || first == '.' || first == '+')
        return LexNumber();
    if (IsDelimiter(first))
        return LexDelimited();
    LexWord();
    return e_keyword;
}

Lexer::Token Lexer::LexDelimited() {
    const auto bracket = [this](Token token, std::string_view text) {
        m_text = text;
        return token;
    };
    const auto checked = [this](Token string) {
        if (mp_pdfa)
            CheckString(*this, m_text);
        return string;
    };
    switch (*mp_next++) {
        case '/':
            return LexName();
        case '(':
            return checked(LexLiteralString());
        case '<':
            return SkipByte('<') ? bracket(e_dict_begin, "<<") : checked(LexHexString());
        case '>':
            return SkipByte('>') ? bracket(e_dict_end, ">>") : bracket(e_keyword, ">");
        case '[':
            return bracket(e_array_begin, "[");
        case ']':
            return bracket(e_array_end, "]");
        case '{':
            return bracket(e_keyword, "{");
        case '}':
            return bracket(e_keyword, "}");
        default:
            VNX_CHECK(m_is_forgiving, "')' is not matched");
            return bracket(e_keyword, ")");
    }
}

void Lexer::LexWord() {
    const uint8_t* end = mp_next;
    while (end != mp_end && !EndsToken(*end))
        ++end;
    m_text = Common::AsText({mp_next, end});
    mp_next = end;
    if (end == mp_end && mp_filter) [[unlikely]] {
        m_buffer = m_text;
        for (int c = PeekByte(); c != e_eof && !EndsToken(c); c = PeekByte())
            m_buffer += static_cast<char>(*mp_next++);
        m_text = m_buffer;
    }
    if (const size_t size = m_is_forgiving ? FindKeywordWithin(m_text) : m_text.npos; size != m_text.npos) {
        Seek(Tell() - (m_text.size() - size));
        m_text = m_text.substr(0, size);
    }
}

Lexer::Token Lexer::LexNumber() {
    const uint8_t* next = mp_next;
    const bool is_negative = *next == '-';
    next += is_negative;

    uint64_t digits = 0;
    const auto read_digits = [&] {
        const uint8_t* first = next;
        for (; next != mp_end && IsDigit(*next); ++next)
            digits = digits * 10 + (*next - '0');
        return next - first;
    };
    const ptrdiff_t whole = read_digits();
    ptrdiff_t decimals = 0;
    if (next != mp_end && *next == '.') {
        ++next;
        decimals = read_digits();
    }
    if (next == mp_end || !EndsToken(*next) || whole + decimals > e_max_exact_digits || mp_pdfa) [[unlikely]]
        return LexOddNumber();

    const auto value = static_cast<int64_t>(digits);
    m_number = static_cast<double>(is_negative ? -value : value);
    if (decimals > 0)
        m_number /= e_powers_of_ten[decimals];
    mp_next = next;
    return e_number;
}

Lexer::Token Lexer::LexOddNumber() {
    LexWord();
    const bool is_number = Common::AsciiToDouble(std::string(m_text).c_str(), m_number);
    if (!is_number)
        m_number = ReadMisprintedNumber(m_text);
    const bool is_too_large = m_number > INT32_MAX || m_number < INT32_MIN;
    if (mp_pdfa && IsReal(m_text))
        CheckReal(*this, m_text);
    else if (!is_number || is_too_large)
        Report(PDFA::e_PDFA1_12_4);
    return e_number;
}

Lexer::Token Lexer::LexName() {
    const uint8_t* end = mp_next;
    while (end != mp_end && IsPlain(*end))
        ++end;
    if (end != mp_end && EndsToken(*end)) [[likely]] {
        m_text = Common::AsText({mp_next, end});
        mp_next = end;
    } else {
        LexEscapedName();
    }
    if (mp_pdfa)
        CheckName(*this, m_text);
    return e_name;
}

void Lexer::LexEscapedName() {
    m_buffer.clear();
    for (int c = PeekByte(); c != e_eof && !EndsToken(c); c = PeekByte()) {
        m_buffer += static_cast<char>(*mp_next++);
        if (c != '#' || HexValue(PeekByte()) < 0)
            continue;
        const int high = GetByte();
        if (HexValue(PeekByte()) >= 0)
            m_buffer.back() = static_cast<char>(HexValue(high) << 4 | HexValue(GetByte()));
        else
            m_buffer += static_cast<char>(high);
    }
    m_text = m_buffer;
}

Lexer::Token Lexer::LexLiteralString() {
    const uint8_t* end = mp_next;
    while (end != mp_end && *end != ')' && *end != '(' && *end != '\\' && *end != '\r')
        ++end;
    m_text = Common::AsText({mp_next, end});
    if (m_is_forgiving && m_text.find(e_object_end) != m_text.npos) [[unlikely]]
        end = mp_next;  // perhaps it was never closed
    if (end != mp_end && *end == ')') {
        mp_next = end + 1;
        return e_string;
    }

    m_buffer.assign(mp_next, end);
    mp_next = end;
    for (int64_t depth = 1;;) {
        const int c = GetByte();
        VNX_CHECK(c != e_eof || m_is_forgiving, "Corrupt string");
        depth += (c == '(') - (c == ')');
        if (depth == 0 || c == e_eof)
            break;
        if (c == '\\') {
            LexEscape();
        } else if (c == '\r') {
            SkipByte('\n');
            m_buffer += '\n';
        } else {
            m_buffer += static_cast<char>(c);
        }
        if (c == e_object_end.back() && m_is_forgiving && m_buffer.ends_with(e_object_end) && EndsObject()) {
            m_buffer.resize(m_buffer.size() - e_object_end.size());
            Seek(Tell() - e_object_end.size());
            break;
        }
    }
    m_text = m_buffer;
    return e_string;
}

/// Whether the "endobj" just read is more than a part of some text: the next object, a table or a comment follows.
bool Lexer::EndsObject() {
    const uint64_t position = Tell();
    const auto skip = [this](auto belongs) {
        const int first = PeekByte();
        while (PeekByte() != e_eof && belongs(PeekByte()))
            ++mp_next;
        return PeekByte() != first;
    };
    skip(IsWhiteSpace);
    bool ends_object = PeekByte() == e_eof || PeekByte() == '%';
    if (IsDigit(PeekByte()))
        ends_object = skip(IsDigit) && skip(IsWhiteSpace) && skip(IsDigit) && skip(IsWhiteSpace) && SkipText("obj");
    else if (!ends_object)
        ends_object = SkipText(PeekByte() == 'x' ? "xref" : PeekByte() == 't' ? "trailer" : "startxref");
    Seek(position);
    return ends_object;
}

void Lexer::LexEscape() {
    if (SkipEol())
        return;
    const auto is_octal = [](int c) { return c >= '0' && c <= '7'; };
    int c = GetByte();
    if (is_octal(c)) {
        c -= '0';
        for (int i = 0; i < 2 && is_octal(PeekByte()); ++i)
            c = c * 8 + (GetByte() - '0');
    } else if (const size_t index = std::string_view("bfnrt").find(static_cast<char>(c)); index < 5) {
        c = "\b\f\n\r\t"[index];
    }
    m_buffer += static_cast<char>(c);
}

Lexer::Token Lexer::LexHexString() {
    m_buffer.clear();
    // Nearly all are plain pairs of digits, and a CMap has tens of thousands.
    for (; mp_end - mp_next >= 2 && (HexValue(mp_next[0]) | HexValue(mp_next[1])) >= 0; mp_next += 2)
        m_buffer += static_cast<char>(HexValue(mp_next[0]) << 4 | HexValue(mp_next[1]));
    for (int high = GetHexDigit(); high >= 0; high = GetHexDigit()) {
        const int low = GetHexDigit();
        m_buffer += static_cast<char>(high << 4 | std::max(low, 0));
        if (low < 0) {
            Report(PDFA::e_PDFA1_6_1);
            break;
        }
    }
    m_text = m_buffer;
    return e_string;
}

/// -1 for the closing ">", or what has to do in its place.
int Lexer::GetHexDigit() {
    for (;;) {
        if (const int c = PeekByte(); HexValue(c) < 0 && c != '>')
            SkipWhiteSpace();
        const int c = PeekByte();
        if (m_is_forgiving && (c == e_eof || (c != '>' && IsDelimiter(c))))
            return -1;
        GetByte();
        if (c == e_object_end[0] && m_is_forgiving && PeekByte() == e_object_end[1]) {
            Seek(Tell() - 1);
            return -1;
        }
        if (HexValue(c) >= 0 || c == '>')
            return HexValue(c);
        VNX_CHECK(m_is_forgiving, "Bad String");
        Report(PDFA::e_PDFA1_6_1);
    }
}

}  // namespace vnx::SDF
