#include "PDFCtrlWX/Dialogs/Fields/FieldScripts.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <string>
#include <string_view>
#include <vector>

#include "Common/Ascii.h"
#include "Common/Unicode.h"

namespace vnx::PDF {

namespace {

constexpr ListedFormat date_formats[] = {
    {"m/d",              "11/30"            },
    {"m/d/yy",           "11/30/09"         },
    {"m/d/yyyy",         "11/30/2009"       },
    {"mm/dd/yy",         "11/30/09"         },
    {"mm/dd/yyyy",       "11/30/2009"       },
    {"mm/yy",            "11/09"            },
    {"mm/yyyy",          "11/2009"          },
    {"d-mmm",            "30-Nov"           },
    {"d-mmm-yy",         "30-Nov-09"        },
    {"d-mmm-yyyy",       "30-Nov-2009"      },
    {"dd-mmm-yy",        "30-Nov-09"        },
    {"dd-mmm-yyyy",      "30-Nov-2009"      },
    {"yy-mm-dd",         "09-11-30"         },
    {"yyyy-mm-dd",       "2009-11-30"       },
    {"mmm-yy",           "Nov-09"           },
    {"mmm-yyyy",         "Nov-2009"         },
    {"mmmm-yy",          "November-09"      },
    {"mmmm-yyyy",        "November-2009"    },
    {"mmm d, yyyy",      "Nov 30, 2009"     },
    {"mmmm d, yyyy",     "November 30, 2009"},
    {"m/d/yy h:MM tt",   "11/30/09 5:41pm"  },
    {"m/d/yyyy h:MM tt", "11/30/2009 5:41pm"},
    {"m/d/yy HH:MM",     "11/30/09 17:41"   },
    {"m/d/yyyy HH:MM",   "11/30/2009 17:41" },
    {"Custom",           ""                 },
};

constexpr ListedFormat time_formats[] = {
    {"HH:MM",      "18:18"    },
    {"h:MM tt",    "6:18pm"   },
    {"HH:MM:ss",   "18:18:28" },
    {"h:MM:ss tt", "6:18:28pm"},
    {"Custom",     ""         },
};

constexpr Currency currencies[] = {
    {"None",         "",     false},
    {"Dollar ($)",   "$",    true },
    {"Euro (EUR)",   "€",  true },
    {"Krona (kr.)",  " kr",  false},
    {"Lira (L.)",    "L",    true },
    {"Peseta (Pts)", " Pts", false},
    {"Pound (GBP)",  "£",   true },
    {"Yen (JPY)",    "¥",   true },
};

constexpr const char* operations[] = {"SUM", "PRD", "AVG", "MAX", "MIN"};

constexpr int e_most_decimals = 10, e_separators = 4;
// The last one of each list is the user's own.
constexpr int e_own_date = std::size(date_formats) - 1, e_own_time = std::size(time_formats) - 1, e_own_mask = 4;

constexpr std::string_view notation_begin = "/** BVCALC ", notation_end = " EVCALC **/";

// ---- Reading

void AppendUtf8(std::string& text, char32_t character) { text += wxString(wxUniChar(character)).utf8_string(); }

/// An argument that stands for itself. Numbers are kept as they are written.
struct Literal {
    enum Kind { e_text, e_number, e_bool, e_list } kind = e_text;
    std::string text;
    std::vector<std::string> list;
};

struct Call {
    std::string function;  ///< Empty for a script that is anything but one call with literals as arguments.
    std::vector<Literal> arguments;
};

class CallReader {
public:
    explicit CallReader(std::string_view script) : m_rest(script) {}

    Call Read() {
        Call call;
        const std::string_view function = TakeWord();
        if (!ReadList('(', ')', true, call.arguments))
            return call;
        Take(';');
        if (SkipBlanks().empty())
            call.function = function;
        return call;
    }

private:
    std::string_view SkipBlanks() {
        m_rest.remove_prefix(std::min(m_rest.find_first_not_of(" \t\r\n"), m_rest.size()));
        return m_rest;
    }

    bool Take(char wanted) {
        const bool is_there = SkipBlanks().starts_with(wanted);
        if (is_there)
            m_rest.remove_prefix(1);
        return is_there;
    }

    std::string_view TakeWord() {
        const auto end =
            std::ranges::find_if_not(SkipBlanks(), [](char c) { return Ascii::IsLetterOrDigit(c) || c == '_'; });
        const std::string_view word(m_rest.begin(), end);
        m_rest.remove_prefix(word.size());
        return word;
    }

    bool ReadList(char begin, char end, bool may_hold_lists, std::vector<Literal>& literals) {
        if (!Take(begin))
            return false;
        if (Take(end))
            return true;
        do {
            if (!ReadLiteral(literals.emplace_back(), may_hold_lists))
                return false;
        } while (Take(','));
        return Take(end);
    }

    bool ReadLiteral(Literal& literal, bool may_be_list) {
        const char first = SkipBlanks().empty() ? '\0' : m_rest[0];
        if (first == '"' || first == '\'')
            return ReadText(literal.text);
        if (first == '[')
            return may_be_list && ReadTexts('[', ']', literal);
        if (Ascii::IsDigit(first) || first == '-' || first == '+' || first == '.')
            return ReadNumber(literal);

        const std::string_view word = TakeWord();
        if (word == "new")
            return may_be_list && TakeWord() == "Array" && ReadTexts('(', ')', literal);
        literal.kind = Literal::e_bool;
        literal.text = word;
        return word == "true" || word == "false";
    }

    bool ReadTexts(char begin, char end, Literal& literal) {
        literal.kind = Literal::e_list;
        std::vector<Literal> elements;
        if (!ReadList(begin, end, false, elements))
            return false;
        for (const Literal& element : elements)
            literal.list.push_back(element.text);
        return std::ranges::all_of(elements, [](const Literal& element) { return element.kind == Literal::e_text; });
    }

    bool ReadNumber(Literal& literal) {
        const size_t length = std::min(m_rest.find_first_not_of("+-.0123456789eE"), m_rest.size());
        literal.kind = Literal::e_number;
        literal.text = m_rest.substr(0, length);
        m_rest.remove_prefix(length);
        return true;
    }

    bool ReadText(std::string& text) {
        const char quote = m_rest[0];
        for (m_rest.remove_prefix(1); !m_rest.empty(); m_rest.remove_prefix(1)) {
            if (m_rest[0] == quote) {
                m_rest.remove_prefix(1);
                return true;
            }
            if (m_rest[0] != '\\')
                text += m_rest[0];
            else if (m_rest.remove_prefix(1); m_rest.empty() || !ReadEscape(text))
                return false;
        }
        return false;
    }

    /// Stops at its last character.
    bool ReadEscape(std::string& text) {
        constexpr std::string_view letters = "nrtbfv", meanings = "\n\r\t\b\f\v";
        const char letter = m_rest[0];
        if (const size_t i = letters.find(letter); i != letters.npos)
            text += meanings[i];
        else if (letter == 'u' || letter == 'x')
            return ReadCode(letter == 'u' ? 4 : 2, text);
        else if (Ascii::IsLetterOrDigit(letter))
            return false;
        else
            text += letter;
        return true;
    }

    bool ReadCode(size_t digits, std::string& text) {
        const std::string_view code = m_rest.substr(1, digits);
        uint32_t value = 0;
        const auto [end, error] = std::from_chars(code.data(), code.data() + code.size(), value, 16);
        if (code.size() < digits || error != std::errc() || end != code.data() + digits || Uni::IsSurrogate(value))
            return false;
        AppendUtf8(text, value);
        m_rest.remove_prefix(digits);
        return true;
    }

    std::string_view m_rest;
};

Call ReadCall(const wxString& script) { return CallReader(script.utf8_string()).Read(); }

/// A number as people write it, with a comma too.
std::optional<double> ToNumber(std::string text) {
    std::ranges::replace(text, ',', '.');
    const size_t begin = std::min(text.find_first_not_of(" +"), text.size());
    const size_t end = text.find_last_not_of(' ') + 1;
    double value = 0;
    const auto [rest, error] = std::from_chars(text.data() + begin, text.data() + std::max(begin, end), value);
    const bool is_number = error == std::errc() && rest == text.data() + end && std::isfinite(value);
    return is_number ? std::optional(value) : std::nullopt;
}

/// Takes whole numbers that a list of the dialog can show.
class PositionReader {
public:
    explicit PositionReader(const std::vector<Literal>& arguments) : m_arguments(arguments) {}

    PositionReader& Read(size_t index, int count, int& position) {
        const auto number = index < m_arguments.size() && m_arguments[index].kind == Literal::e_number
                                ? ToNumber(m_arguments[index].text)
                                : std::nullopt;
        m_is_good = m_is_good && number && *number >= 0 && *number < count && *number == std::floor(*number);
        if (m_is_good)
            position = static_cast<int>(*number);
        return *this;
    }
    explicit operator bool() const { return m_is_good; }

private:
    const std::vector<Literal>& m_arguments;
    bool m_is_good = true;
};

bool ReadNumberFormat(const std::vector<Literal>& arguments, WidgetDialogData& data) {
    int negative_style = 0;
    if (!PositionReader(arguments)
             .Read(0, e_most_decimals + 1, data.m_number_decimals)
             .Read(1, e_separators, data.m_number_separator)
             .Read(2, 4, negative_style))
        return false;
    data.m_negative_red = negative_style & 1;
    data.m_negative_parentheses = negative_style & 2;
    const std::string sign = arguments.size() > 4 ? arguments[4].text : "";
    const auto* const currency = std::ranges::find(currencies, sign, &Currency::sign);
    data.m_currency = currency != std::end(currencies) ? static_cast<int>(currency - currencies) : 0;
    data.m_is_currency_in_front = arguments.size() > 5 && arguments[5].text == "true";
    return currency != std::end(currencies);  // another sign would get lost
}

bool ReadPercentFormat(const std::vector<Literal>& arguments, WidgetDialogData& data) {
    return bool(PositionReader(arguments)
                    .Read(0, e_most_decimals + 1, data.m_percent_decimals)
                    .Read(1, e_separators, data.m_percent_separator));
}

bool ReadOwnFormat(const std::vector<Literal>& arguments, wxString& format) {
    if (arguments.size() != 1 || arguments[0].kind != Literal::e_text)
        return false;
    format = wxString::FromUTF8(arguments[0].text);
    return true;
}

bool ReadDateFormat(const std::vector<Literal>& arguments, WidgetDialogData& data) {
    if (!ReadOwnFormat(arguments, data.m_own_date))
        return false;
    const auto* const found = std::ranges::find(date_formats, arguments[0].text, &ListedFormat::format);
    data.m_date_format = found != std::end(date_formats) ? static_cast<int>(found - date_formats) : e_own_date;
    if (found != std::end(date_formats))
        data.m_own_date.clear();
    return true;
}

bool ReadTimeFormat(const std::vector<Literal>& arguments, WidgetDialogData& data) {
    return bool(PositionReader(arguments).Read(0, e_own_time + 1, data.m_time_format));
}

bool ReadOwnTimeFormat(const std::vector<Literal>& arguments, WidgetDialogData& data) {
    data.m_time_format = e_own_time;
    return ReadOwnFormat(arguments, data.m_own_time);
}

bool ReadSpecialFormat(const std::vector<Literal>& arguments, WidgetDialogData& data) {
    return bool(PositionReader(arguments).Read(0, e_own_mask + 1, data.m_special_format));
}

constexpr struct {
    int category;
    const char* function;
    bool (*read)(const std::vector<Literal>& arguments, WidgetDialogData& data);
} standard_formats[] = {
    {WidgetDialogData::e_number,     "AFNumber_Format",  &ReadNumberFormat },
    {WidgetDialogData::e_percentage, "AFPercent_Format", &ReadPercentFormat},
    {WidgetDialogData::e_date,       "AFDate_FormatEx",  &ReadDateFormat   },
    {WidgetDialogData::e_time,       "AFTime_Format",    &ReadTimeFormat   },
    {WidgetDialogData::e_time,       "AFTime_FormatEx",  &ReadOwnTimeFormat},
    {WidgetDialogData::e_special,    "AFSpecial_Format", &ReadSpecialFormat},
};

int ReadFormatCategory(const FieldScripts& scripts, WidgetDialogData& data) {
    data.m_own_date = data.m_own_time = data.m_own_mask = wxString();
    if (!scripts.format) {
        const Call call = ReadCall(scripts.keystroke.value_or(wxString()));
        if (call.function != "AFSpecial_KeystrokeEx" || !ReadOwnFormat(call.arguments, data.m_own_mask))
            return WidgetDialogData::e_none;
        data.m_special_format = e_own_mask;
        return WidgetDialogData::e_special;
    }
    const Call call = ReadCall(*scripts.format);
    for (const auto& standard : standard_formats)
        if (call.function == standard.function && standard.read(call.arguments, data))
            return standard.category;
    return WidgetDialogData::e_custom;
}

/// A bound that doesn't apply leaves the text empty.
bool ReadBound(const Literal& applies, const Literal& bound, wxString& text) {
    if (applies.kind != Literal::e_bool || bound.kind > Literal::e_number)
        return false;
    text = applies.text == "true" ? wxString::FromUTF8(bound.text) : wxString();
    return text.empty() || ToNumber(bound.text);
}

bool ReadRange(const wxString& script, WidgetDialogData& data) {
    const auto [function, arguments] = ReadCall(script);
    return function == "AFRange_Validate" && arguments.size() == 4 &&
           ReadBound(arguments[0], arguments[1], data.m_range_from) &&
           ReadBound(arguments[2], arguments[3], data.m_range_to);
}

bool ReadSimpleCalculation(const wxString& script, WidgetDialogData& data) {
    const auto [function, arguments] = ReadCall(script);
    if (function != "AFSimple_Calculate" || arguments.size() != 2 || arguments[1].kind != Literal::e_list)
        return false;
    const auto operation = std::ranges::find(operations, arguments[0].text);
    if (operation == std::end(operations))
        return false;
    data.m_calculation_operation = static_cast<int>(operation - operations);
    for (const std::string& name : arguments[1].list)
        data.m_calculation_fields += (data.m_calculation_fields.empty() ? "" : ", ") + wxString::FromUTF8(name);
    return true;
}

bool ReadNotation(const wxString& script, WidgetDialogData& data) {
    const std::string text = script.utf8_string();
    const size_t begin = text.find(notation_begin);
    const size_t end = begin != text.npos ? text.find(notation_end, begin + notation_begin.size()) : text.npos;
    if (end == text.npos)
        return false;
    data.m_notation =
        wxString::FromUTF8(text.substr(begin + notation_begin.size(), end - begin - notation_begin.size()));
    return true;
}

// ---- Writing

std::string Quote(std::string_view text) {
    std::string quoted = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\')
            quoted += '\\';
        if (static_cast<unsigned char>(c) < ' ')
            quoted += wxString::Format("\\u%04x", static_cast<unsigned>(c)).utf8_string();
        else
            quoted += c;
    }
    return quoted + '"';
}

std::string Join(std::initializer_list<int> numbers) {
    std::string text;
    for (const int number : numbers)
        text += (text.empty() ? "" : ", ") + std::to_string(number);
    return text;
}

/// In the form that older programs write, whatever the encoding of the script.
std::string QuoteEscaped(const wxString& text) {
    std::string quoted;
    for (const wxUniChar character : text)
        quoted += wxString::Format("\\u%04x", static_cast<unsigned>(character.GetValue())).utf8_string();
    return '"' + quoted + '"';
}

struct FormatCalls {
    std::string format, keystroke;  ///< Empty: there is no such script.
};

/// Both get the same arguments.
FormatCalls CallBoth(const std::string& category, const char* format, const char* keystroke,
                     const std::string& arguments) {
    const std::string call = "(" + arguments + ");";
    return {category + format + call, category + keystroke + call};
}

FormatCalls MakeFormat(const WidgetDialogData& data) {
    // An own format that is empty leaves the text as it is.
    const auto make_own = [](const wxString& format, const char* function) {
        return format.empty() ? "" : function + ("(" + Quote(format.utf8_string())) + ");";
    };
    switch (data.m_format_category) {
        case WidgetDialogData::e_number: {
            const int negative_style = 2 * data.m_negative_parentheses + data.m_negative_red;
            const wxString sign = wxString::FromUTF8(currencies[data.m_currency].sign);
            return CallBoth("AFNumber_", "Format", "Keystroke",
                            Join({data.m_number_decimals, data.m_number_separator, negative_style, 0}) + ", " +
                                QuoteEscaped(sign) + (data.m_is_currency_in_front ? ", true" : ", false"));
        }
        case WidgetDialogData::e_percentage:
            return CallBoth("AFPercent_", "Format", "Keystroke",
                            Join({data.m_percent_decimals, data.m_percent_separator}));
        case WidgetDialogData::e_date: {
            const int listed = std::max(data.m_date_format, 0);
            const wxString format = listed == e_own_date ? data.m_own_date : wxString(date_formats[listed].format);
            return {make_own(format, "AFDate_FormatEx"), make_own(format, "AFDate_KeystrokeEx")};
        }
        case WidgetDialogData::e_time:
            if (data.m_time_format == e_own_time)
                return {make_own(data.m_own_time, "AFTime_FormatEx"),
                        data.m_own_time.empty() ? "" : "AFTime_Keystroke(0);"};
            return CallBoth("AFTime_", "Format", "Keystroke", Join({std::max(data.m_time_format, 0)}));
        case WidgetDialogData::e_special:
            if (data.m_special_format == e_own_mask)
                return {"", make_own(data.m_own_mask, "AFSpecial_KeystrokeEx")};
            return CallBoth("AFSpecial_", "Format", "Keystroke", Join({std::max(data.m_special_format, 0)}));
        default:
            return {};
    }
}

std::string MakeBound(const wxString& text) {
    const std::optional<double> number = ToNumber(text.utf8_string());
    if (!number)
        return "false, 0";
    std::array<char, 32> digits;
    const auto end = std::to_chars(digits.data(), digits.data() + digits.size(), *number).ptr;
    return "true, " + std::string(digits.data(), end);
}

std::string MakeSimpleCalculation(const WidgetDialogData& data) {
    constexpr std::string_view separator = ", ";
    std::string names;
    const std::string list = data.m_calculation_fields.utf8_string();
    for (size_t begin = 0; begin < list.size();) {
        const size_t end = std::min(list.find(separator, begin), list.size());
        names += (names.empty() ? "" : ", ") + Quote(std::string_view(list).substr(begin, end - begin));
        begin = end + separator.size();
    }
    return "AFSimple_Calculate(" + Quote(operations[data.m_calculation_operation]) + ", new Array (" + names + "));";
}

/// What is no number between the operators is a field.
std::string TranslateNotation(std::string_view notation) {
    constexpr std::string_view operators = "()+-*/ ";
    std::string script;
    while (!notation.empty()) {
        const std::string_view term = notation.substr(0, notation.find_first_of(operators));
        std::string number(term);
        std::ranges::replace(number, ',', '.');
        if (number.find_first_not_of("0123456789.") == number.npos)
            script += number;
        else
            script += "AFMakeNumber(getField(" + Quote(term) + ").value)";
        notation.remove_prefix(term.size());
        if (!notation.empty()) {
            script += notation[0];
            notation.remove_prefix(1);
        }
    }
    return script;
}

std::optional<wxString> MakeValidation(const WidgetDialogData& data) {
    if (data.m_not_validated)
        return {};
    if (!data.m_validate_range)
        return data.m_validation_script;
    return wxString::FromUTF8("AFRange_Validate(" + MakeBound(data.m_range_from) + ", " + MakeBound(data.m_range_to) +
                              ");");
}

std::optional<wxString> MakeCalculation(const WidgetDialogData& data) {
    if (data.m_not_calculated)
        return {};
    if (data.m_simple_calculation)
        return wxString::FromUTF8(MakeSimpleCalculation(data));
    if (!data.m_simplified_notation)
        return data.m_calculation_script;
    const std::string notation = data.m_notation.utf8_string();
    return wxString::FromUTF8(std::string(notation_begin) + notation + std::string(notation_end) +
                              " event.value = " + TranslateNotation(notation) + ";");
}

}  // namespace

std::span<const ListedFormat> GetDateFormats() { return date_formats; }
std::span<const ListedFormat> GetTimeFormats() { return time_formats; }
std::span<const Currency> GetCurrencies() { return currencies; }

void ReadFieldScripts(const FieldScripts& scripts, WidgetDialogData& data) {
    data.m_format_category = ReadFormatCategory(scripts, data);
    const bool is_custom = data.m_format_category == WidgetDialogData::e_custom;
    data.m_custom_format_script = is_custom ? *scripts.format : wxString();
    // One without a format is at hand where the user chooses a custom one.
    data.m_custom_keystroke_script = is_custom || !scripts.format ? scripts.keystroke.value_or(wxString()) : wxString();

    data.m_not_validated = !scripts.validation;
    data.m_validate_range = scripts.validation && ReadRange(*scripts.validation, data);
    data.m_custom_validation = scripts.validation && !data.m_validate_range;
    data.m_validation_script = data.m_custom_validation ? *scripts.validation : wxString();

    data.m_calculation_fields.clear();
    data.m_notation.clear();
    data.m_not_calculated = !scripts.calculation;
    data.m_simple_calculation = scripts.calculation && ReadSimpleCalculation(*scripts.calculation, data);
    data.m_simplified_notation =
        scripts.calculation && !data.m_simple_calculation && ReadNotation(*scripts.calculation, data);
    data.m_custom_calculation = scripts.calculation && !data.m_simple_calculation && !data.m_simplified_notation;
    data.m_calculation_script = data.m_custom_calculation ? *scripts.calculation : wxString();
}

FieldScripts MakeFieldScripts(const WidgetDialogData& data) {
    FieldScripts scripts;
    if (data.m_format_category == WidgetDialogData::e_custom) {
        scripts.format = data.m_custom_format_script;
        scripts.keystroke = data.m_custom_keystroke_script;
    } else {
        const FormatCalls calls = MakeFormat(data);
        const auto keep = [](const std::string& call) {
            return call.empty() ? std::nullopt : std::optional(wxString::FromUTF8(call));
        };
        scripts.format = keep(calls.format);
        scripts.keystroke = keep(calls.keystroke);
    }
    scripts.validation = MakeValidation(data);
    scripts.calculation = MakeCalculation(data);
    return scripts;
}

}  // namespace vnx::PDF
