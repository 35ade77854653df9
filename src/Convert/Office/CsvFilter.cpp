#include "Convert/Office/CsvFilter.h"

#include <algorithm>
#include <map>
#include <set>

#include "Common/Ascii.h"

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
};

/// It stands at the end of a value; two of them are one within the text. Where a line has all its marks in pairs, and
/// none that closes the value, the value doesn't go on in the next one: "12" pipe.
size_t CsvReader::FindClosingMark(size_t place) {
    bool is_paired = false;
    while ((place = m_rest.find_first_of("\"\r\n", place)) != m_rest.npos) {
        if (m_rest[place] != '"') {
            if (is_paired)
                return m_rest.npos;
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

bool IsLineEnd(char c) { return c == '\r' || c == '\n'; }

/// What separates the columns, by the first line. A comma between digits may belong to a number.
char FindSeparator(std::string_view table) {
    constexpr std::string_view e_separators = ",;\t|";
    CsvReader reader(table, e_separators);
    std::map<char, int> counts;
    for (CsvValue value = reader.Read(); value.end && !IsLineEnd(value.end);) {
        const CsvValue next = reader.Read();
        const bool is_in_number = value.end == ',' && !value.text.empty() && Ascii::IsDigit(value.text.back()) &&
                                  !next.text.empty() && Ascii::IsDigit(next.text[0]);
        counts[value.end] += !is_in_number;
        value = next;
    }
    return std::ranges::max(e_separators, {}, [&](char separator) { return counts[separator]; });
}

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
    const std::string text = Ascii::ToLowerCase(value.substr(0, value.find_last_not_of(' ') + 1));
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

}  // namespace

std::string DescribeCsv(std::string_view table) {
    constexpr std::string_view e_mark = "\xEF\xBB\xBF";
    table.remove_prefix(table.starts_with(e_mark) ? e_mark.size() : 0);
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
