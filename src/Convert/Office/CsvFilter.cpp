#include "Convert/Office/CsvFilter.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>

#include "Common/Ascii.h"
#include "Common/UString.h"
#include "FontSupport/FreeTypeFace.h"
#include "Platform/SystemFonts.h"

namespace vnx::PDF::convert_detail {
namespace {

struct CsvValue {
    std::string_view text;  ///< without its quotation marks
    char end;               ///< a separator, a line end, or '\0' at the end of the table
};

class CsvReader {
public:
    CsvReader(std::string_view table, std::string_view separators)
        : m_rest(table), m_ends(std::string(separators) + "\r\n") {}

    bool IsAtEnd() const { return m_rest.empty(); }
    CsvValue Read();

private:
    size_t SkipBlanks(size_t place) const { return std::min(m_rest.find_first_not_of(' ', place), m_rest.size()); }
    bool EndsAt(size_t place) const { return place == m_rest.size() || m_ends.find(m_rest[place]) != m_ends.npos; }
    size_t FindClosingMark(size_t place);

    std::string_view m_rest;
    const std::string m_ends;
    bool m_has_closing_marks = true;  // else each opening one would look for its own up to the end of the table
    size_t m_vain_steps = 0;          // or up to that of a line with a hundred thousand
};

/// It stands at the end of a value; two of them are one within the text. Where a line has all its marks in pairs, and
/// none that closes the value, the value doesn't go on in the next one: "12" pipe.
size_t CsvReader::FindClosingMark(size_t place) {
    constexpr size_t e_max_vain_steps = 100'000'000;
    const size_t start = place;
    bool is_paired = false;
    while ((place = m_rest.find_first_of("\"\r\n", place)) != m_rest.npos) {
        if (m_rest[place] != '"') {
            if (is_paired) {
                m_vain_steps += place - start;
                m_has_closing_marks = m_vain_steps < e_max_vain_steps;
                return m_rest.npos;
            }
            ++place;
        } else if (EndsAt(SkipBlanks(place + 1))) {
            return place;
        } else if (m_rest[place + 1] == '"') {
            place += 2;
        } else {
            is_paired = !is_paired;
            ++place;
        }
    }
    m_has_closing_marks = false;
    return place;
}

/// A quotation mark opens a text only at the start of a value, and only where another one closes it.
CsvValue CsvReader::Read() {
    const size_t start = SkipBlanks(0);
    size_t mark = m_rest.npos;
    if (m_has_closing_marks && m_rest.substr(start).starts_with('"'))
        mark = FindClosingMark(start + 1);
    const bool is_quoted = mark != m_rest.npos;
    const size_t end = std::min(m_rest.find_first_of(m_ends, is_quoted ? mark : start), m_rest.size());
    const CsvValue value{
        is_quoted ? m_rest.substr(start + 1, mark - start - 1) : m_rest.substr(start, end - start),
        end < m_rest.size() ? m_rest[end] : '\0',
    };
    m_rest.remove_prefix(std::min(end + 1, m_rest.size()));
    return value;
}

/// That of UTF-8.
std::string_view WithoutMark(std::string_view table) {
    constexpr std::string_view e_mark = "\xEF\xBB\xBF";
    return table.substr(table.starts_with(e_mark) ? e_mark.size() : 0);
}

bool IsLineEnd(char c) { return c == '\r' || c == '\n'; }

/// What separates the columns, by the first line that has some: there may be a title above. A comma between digits may
/// belong to a number.
char FindSeparator(std::string_view table) {
    constexpr std::string_view e_separators = ",;\t|";
    CsvReader reader(table, e_separators);
    std::map<char, int> counts;
    bool has_columns = false;
    for (CsvValue value = reader.Read(); value.end && !(has_columns && IsLineEnd(value.end));) {
        const CsvValue next = reader.Read();
        const bool is_in_number = value.end == ',' && !value.text.empty() && Ascii::IsDigit(value.text.back()) &&
                                  !next.text.empty() && Ascii::IsDigit(next.text[0]);
        counts[value.end] += !is_in_number;
        has_columns |= !IsLineEnd(value.end);
        value = next;
    }
    return std::ranges::max(e_separators, {}, [&](char separator) { return counts[separator]; });
}

std::string_view WithoutBlanksBehind(std::string_view text) { return text.substr(0, text.find_last_not_of(' ') + 1); }

/// Such as 12 or -3.5. Of longer ones, not all digits are printed.
bool IsPlainNumber(std::string_view text) {
    constexpr size_t e_max_digits = 15, e_max_decimals = 9;
    const bool is_negative = text.starts_with('-');
    text.remove_prefix(is_negative);
    const size_t point = std::min(text.find('.'), text.size());
    const std::string_view whole = text.substr(0, point), decimals = text.substr(std::min(point + 1, text.size()));
    return std::ranges::all_of(whole, Ascii::IsDigit) && std::ranges::all_of(decimals, Ascii::IsDigit) &&
           !whole.empty() && (whole == "0" || whole[0] != '0') && !(is_negative && text == "0") &&
           (point == text.size() || (!decimals.empty() && decimals.back() != '0')) &&
           decimals.size() <= e_max_decimals && whole.size() + decimals.size() <= e_max_digits;
}

/// Whether LibreOffice takes it for a number, a date or a formula, and prints something else. It doesn't where there is
/// another word or sign, as in "Sales 2024".
bool IsPrintedOtherwise(std::string_view value) {
    constexpr std::string_view e_words =
        " jan january feb february mar march apr april may jun june jul july aug august sep sept september oct october "
        "nov november dec december mon monday tue tuesday wed wednesday thu thursday fri friday sat saturday sun "
        "sunday am pm t e ";
    constexpr std::string_view e_signs = " .,:+/%$()-\u00A0\u202F";  // two blanks that don't break lines
    const std::string text = Ascii::ToLowerCase(WithoutBlanksBehind(value));
    if (text.starts_with('=') || text == "true" || text == "false")
        return true;
    if (IsPlainNumber(text) || std::ranges::none_of(text, Ascii::IsDigit))
        return false;
    for (size_t i = 0; i < text.size(); ++i) {
        const size_t start = i;
        while (i < text.size() && Ascii::IsLetter(text[i]))
            ++i;
        if (i > start && e_words.find(' ' + text.substr(start, i - start) + ' ') == e_words.npos)
            return false;
        if (i < text.size() && !Ascii::IsDigit(text[i]) && e_signs.find(text[i]) == e_signs.npos)
            return false;
    }
    return true;
}

/// Columns count from 1.
std::set<size_t> FindTextColumns(std::string_view table, char separator) {
    constexpr size_t e_max_columns = 16'384;  // LibreOffice has no more
    std::set<size_t> columns;
    CsvReader reader(table, {&separator, 1});
    for (size_t column = 1; !reader.IsAtEnd();) {
        const CsvValue value = reader.Read();
        if (column <= e_max_columns && !columns.contains(column) && IsPrintedOtherwise(value.text))
            columns.insert(column);
        column = IsLineEnd(value.end) ? 1 : column + 1;
    }
    return columns;
}

/// In the font that LibreOffice gives to tables, as parts of its size.
class LetterWidths {
public:
    LetterWidths() {
        if (const Platform::SystemFont* const font = Platform::SystemFonts::Match({.family = "Liberation Sans"}))
            m_face.emplace(FT::FreeTypeLibrary::GetShared(),
                           std::make_shared<const std::vector<uint8_t>>(Platform::SystemFonts::ReadProgram(*font)),
                           font->index);
    }

    double Get(char16_t letter) {
        const auto [entry, is_new] = m_widths.try_emplace(letter, 1);
        if (const uint32_t glyph = is_new && m_face ? m_face->GetGlyphIndex(letter) : 0)
            entry->second = m_face->GetGlyphWidth(glyph) / 1000;
        return entry->second;
    }

private:
    std::optional<FT::FreeTypeFace> m_face;
    std::unordered_map<char16_t, double> m_widths;
};

struct CsvText {
    size_t end = 0;  ///< its place in the table
    size_t letters = 0;
    double width = 0;  ///< of its last line
    bool has_lines = false;
};

CsvText Measure(std::string_view value, size_t end, LetterWidths& widths) {
    CsvText text{end};
    char16_t before = 0;
    for (const char16_t letter : UString::FromUtf8(value)) {
        const bool is_mark_of_mark = letter == '"' && before == '"';
        before = is_mark_of_mark ? u'\0' : letter;
        if (is_mark_of_mark || letter == '\r')
            continue;
        ++text.letters;
        text.has_lines |= letter == '\n';
        text.width = letter == '\n' ? 0 : text.width + widths.Get(letter);
    }
    return text;
}

/// LibreOffice makes it as wide as the last line of the value with most letters. It breaks wider texts that have lines,
/// cuts the ends off others, and rounds numbers.
class CsvColumn {
public:
    void Add(const CsvText& value, bool is_number) {
        if (value.letters > m_longest.letters)
            m_longest = value;
        if (!is_number && value.letters > m_longest_text.letters)
            m_longest_text = value;
        if (!value.has_lines)
            m_width = std::max(m_width, value.width);
    }

    /// Where blanks make it wide enough, and how many. Those behind a number wouldn't count.
    std::pair<size_t, size_t> GetBlanks(double blank_width) const {
        if (m_longest.width >= m_width || m_longest_text.letters == 0)
            return {};
        const double missing_width = std::max(m_width - m_longest_text.width, 0.0);
        return {
            m_longest_text.end,
            std::max(m_longest.letters - m_longest_text.letters, static_cast<size_t>(missing_width / blank_width)) + 1};
    }

private:
    CsvText m_longest, m_longest_text;
    double m_width = 0;
};

}  // namespace

std::string MakeRoomInCsv(std::string_view table) {
    table = WithoutMark(table);
    const char separator = FindSeparator(table);
    const std::set<size_t> text_columns = FindTextColumns(table, separator);
    std::string values(table);
    LetterWidths widths;
    std::map<size_t, CsvColumn> columns;
    size_t row = 1, last_high_row = 0, high_row_count = 0;
    CsvReader reader(table, {&separator, 1});
    for (size_t column = 1; !reader.IsAtEnd();) {
        const CsvValue value = reader.Read();
        const auto start = static_cast<size_t>(value.text.data() - table.data()), end = start + value.text.size();
        std::replace(&values[start], &values[end], '\t', ' ');  // LibreOffice prints no tabs
        const CsvText text = Measure(value.text, end, widths);
        columns[column].Add(text, !text_columns.contains(column) && IsPlainNumber(WithoutBlanksBehind(value.text)));
        if (text.has_lines && std::exchange(last_high_row, row) != row)
            ++high_row_count;
        row += IsLineEnd(value.end);
        column = IsLineEnd(value.end) ? 1 : column + 1;
    }

    std::map<size_t, size_t> blanks;  // by their place
    for (const auto& [number, column] : columns)
        blanks.insert(column.GetBlanks(widths.Get(' ')));
    std::string roomy;
    size_t done = 0;
    for (const auto& [place, count] : blanks) {
        roomy.append(values, done, place - done).append(count, ' ');
        done = place;
    }
    roomy.append(values, done);
    // It makes rows high enough only where several have more than one line. Nobody sees this one.
    if (high_row_count == 1)
        roomy += IsLineEnd(roomy.back()) ? "\"\n\"" : "\n\"\n\"";
    return roomy;
}

std::string DescribeCsv(std::string_view table) {
    table = WithoutMark(table);
    const char separator = FindSeparator(table);
    constexpr const char* e_quotes_utf8_from_line_1 = ",34,76,1";
    std::string filter = "Text - txt - csv (StarCalc):" + std::to_string(separator) + e_quotes_utf8_from_line_1;
    for (char before = ','; const size_t column : FindTextColumns(table, separator)) {
        filter += before + std::to_string(column) + "/2";  // 2: text
        before = '/';
    }
    return filter;
}

}  // namespace vnx::PDF::convert_detail
