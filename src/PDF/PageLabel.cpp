#include "PDF/PageLabel.h"

#include <string>

#include "Common/Ascii.h"
#include "Common/Limits.h"
#include "PDF/PDFDoc.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

constexpr const char* style_names[] = {"D", "R", "r", "A", "a"};

std::string ToRoman(int value) {
    constexpr struct {
        int value;
        const char* letters;
    } numerals[] = {
        {1000, "M" },
        {900,  "CM"},
        {500,  "D" },
        {400,  "CD"},
        {100,  "C" },
        {90,   "XC"},
        {50,   "L" },
        {40,   "XL"},
        {10,   "X" },
        {9,    "IX"},
        {5,    "V" },
        {4,    "IV"},
        {1,    "I" },
    };
    std::string text;
    for (const auto& numeral : numerals)
        for (; value >= numeral.value; value -= numeral.value)
            text += numeral.letters;
    return text;
}

/// A to Z, then AA to ZZ, and so on.
std::string ToLetters(int value) {
    return std::string((value - 1) / 26 + 1, static_cast<char>('A' + (value - 1) % 26));
}

std::string Spell(int64_t value, PageLabel::Style style) {
    if (style == PageLabel::e_none)
        return {};
    if (style == PageLabel::e_decimal || value > Common::Limits::e_max_spelled_page_label)
        return std::to_string(value);
    if (value < 1)
        return {};
    const bool is_roman = style == PageLabel::e_roman_uppercase || style == PageLabel::e_roman_lowercase;
    const bool is_upper = style == PageLabel::e_roman_uppercase || style == PageLabel::e_alphabetic_uppercase;
    const std::string text = is_roman ? ToRoman(static_cast<int>(value)) : ToLetters(static_cast<int>(value));
    return is_upper ? text : Ascii::ToLowerCase(text);
}

}  // namespace

PageLabel PageLabel::Create(SDF::SDFDoc& doc, Style style, const UString& prefix, int start) {
    PageLabel label(doc.CreateIndirectDict());
    label.SetStyle(style);
    label.SetPrefix(prefix);
    label.SetStart(start);
    return label;
}

bool PageLabel::IsValid() const { return IsDict(mp_dict); }

PageLabel::Style PageLabel::GetStyle() const { return EnumOfName(FindEntry(mp_dict, "S"), style_names, e_none); }

void PageLabel::SetStyle(Style style) {
    if (!IsValid())
        return;
    if (static_cast<unsigned>(style) < e_none)
        mp_dict->PutName("S", style_names[style]);
    else
        mp_dict->Erase("S");
}

UString PageLabel::GetPrefix() const { return FindText(mp_dict, "P"); }

void PageLabel::SetPrefix(const UString& prefix) {
    if (!IsValid())
        return;
    if (prefix.Empty())
        mp_dict->Erase("P");
    else
        mp_dict->PutText("P", prefix);
}

int PageLabel::GetStart() const { return IsValid() ? mp_dict->FindInt("St", 1) : 1; }

void PageLabel::SetStart(int start) {
    if (!IsValid())
        return;
    if (start >= 2)
        mp_dict->PutNumber("St", start);
    else
        mp_dict->Erase("St");
}

int PageLabel::GetLastPageNum() const {
    SDF::SDFDoc* doc = mp_dict ? mp_dict->GetDoc() : nullptr;
    return m_last_page < 0 && m_first_page >= 0 && doc ? IMPL_VNX_PDFDocGetPageCount(*doc) : m_last_page;
}

UString PageLabel::GetLabelTitle(int page_num) const {
    if (!IsValid() || m_first_page < 1)
        return {};
    return GetPrefix() + Spell(int64_t{GetStart()} + page_num - m_first_page, GetStyle()).c_str();
}

}  // namespace vnx::PDF
