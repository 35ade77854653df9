#include "PDF/Text/Search/SearchText.h"

#include <algorithm>

#include "Common/Ascii.h"
#include "Common/Unicode.h"
#include "PDF/Text/Characters.h"
#include "icu/TextFolding.h"

namespace vnx::PDF {

namespace {

constexpr size_t e_max_units_before = 30;
constexpr int e_separators_behind = 10;

/// Whether the line feed at `index` separates two words, as opposed to ending the text or following a split word.
bool SeparatesWords(std::u16string_view text, size_t index) {
    const size_t before = text.substr(0, index).find_last_not_of(u' '), after = text.find_first_not_of(u' ', index + 1);
    return before != text.npos && after != text.npos && !IsHyphen(text[before]) && !IsHyphen(text[after]);
}

/// Or of another script of Southeast Asia that has no blanks between words: Lao, Myanmar, Khmer.
bool IsThai(char16_t unit) {
    return (unit >= 0xE00 && unit < 0xF00) || (unit >= 0x1000 && unit < 0x10A0) || (unit >= 0x1780 && unit < 0x1800);
}

}  // namespace

bool IsWordSeparator(char16_t unit) { return Common::IsUnicodeSpace(unit) || IsPunctuation(unit); }

bool AreIdeographs(char16_t before, char16_t next) {
    const auto is_ideograph = [](char16_t unit) { return IsIdeographic(unit) && !(unit > 0xFF00 && unit < 0xFF5F); };
    return is_ideograph(before) && is_ideograph(next);
}

bool AreKorean(char16_t before, char16_t next) {
    const auto is_syllable = [](char16_t unit) { return unit >= 0xAC00 && unit < 0xD7A4; };
    return is_syllable(before) && is_syllable(next);
}

char16_t FoldQuote(char16_t unit) { return unit == 0x2019 ? '\'' : unit == 0x201C || unit == 0x201D ? '"' : unit; }

SearchText::SearchText(std::shared_ptr<const TextExtractorImpl> store, Form form)
    : mp_store(std::move(store)), m_form(form) {
    const std::u16string_view text = mp_store->GetText();
    m_raw.reserve(text.size());
    m_search.reserve(text.size());
    m_store_indices.reserve(text.size());
    m_raw_indices.reserve(text.size());

    for (size_t i = 0; i < text.size(); ++i) {
        const char16_t unit = text[i], next = i + 1 < text.size() ? text[i + 1] : 0;
        if (unit == '\n' ? !SeparatesWords(text, i) : unit == ' ' && (next == ' ' || next == '\n'))
            continue;
        m_raw.push_back(unit == '\n' ? ' ' : unit);
        m_store_indices.push_back(i);

        // Wide readings above them drive ideographs apart, and lines break between any two. Thai lines break between
        // words that no blank parts.
        const char16_t before = m_raw.size() > 1 ? m_raw[m_raw.size() - 2] : 0;
        if (m_raw.back() == ' ' && (AreIdeographs(before, next) || (unit == '\n' && IsThai(before) && IsThai(next)))) {
            m_dropped_blanks.push_back(m_search.size());
        } else if (form.drops_marks && m_raw.back() == ' ' && AreKorean(before, next)) {
            m_korean_blanks.push_back({m_search.size(), unit == '\n'});
        } else if (form.drops_marks && IsHyphen(unit)) {
            m_hyphens.push_back({m_search.size(), next == '\n'});
        } else {
            ICU::AppendFolded(m_search, FoldQuote(m_raw.back()), form.folds_case);
            m_raw_indices.resize(m_search.size(), m_raw.size() - 1);
        }
    }
}

std::span<const SearchText::Mark> SearchText::GetMarks(const std::vector<Mark>& marks, size_t first, size_t last) {
    const auto begin = std::ranges::lower_bound(marks, first, {}, &Mark::next_unit);
    return {begin, std::ranges::upper_bound(begin, marks.end(), last, {}, &Mark::next_unit)};
}

bool SearchText::IsWordBoundary(size_t unit) const {
    return unit == 0 || unit == Size() || IsWordSeparator(m_search[unit - 1]) || IsWordSeparator(m_search[unit]) ||
           !GetHyphens(unit, unit).empty() || !GetKoreanBlanks(unit, unit).empty() ||
           std::ranges::binary_search(m_dropped_blanks, unit);
}

TextRange SearchText::ToRaw(TextRange range, bool with_leading_hyphens, bool with_trailing_hyphens) const {
    const size_t outer_begin = range.begin > 0 ? m_raw_indices[range.begin - 1] + 1 : 0;
    const size_t outer_end = range.end < Size() ? m_raw_indices[range.end] : m_raw.size();
    size_t end = m_raw_indices[range.end - 1] + 1;
    while (end < outer_end && m_raw[end] != ' ' &&
           (with_trailing_hyphens || !IsHyphen(m_raw[end])))  // the accents of the last letter
        ++end;
    return {with_leading_hyphens ? outer_begin : m_raw_indices[range.begin], end};
}

std::u16string_view SearchText::GetRaw(TextRange range) const {
    return std::u16string_view(m_raw).substr(range.begin, range.end - range.begin);
}

std::vector<int32_t> SearchText::GetSourceOffsets(TextRange range) const {
    std::vector<int32_t> offsets;
    for (size_t i = range.begin; i < range.end; ++i)
        offsets.push_back(mp_store->GetSourceOffsets()[m_store_indices[i]]);
    return offsets;
}

TextRange SearchText::GetContext(TextRange range, bool stop_at_line) const {
    return {FindContextBegin(range.begin, stop_at_line), FindContextEnd(range.end)};
}

size_t SearchText::FindContextBegin(size_t begin, bool stop_at_line) const {
    const size_t limit = begin - std::min(begin, e_max_units_before);
    bool has_passed_separator = false, is_in_previous_word = false;
    for (size_t i = begin; i > limit; --i) {
        const bool begins_line = mp_store->GetSourceOffsets()[m_store_indices[i - 1]] == TextExtractorImpl::e_line_end;
        const bool follows_separator = IsWordSeparator(m_raw[i - 1]);
        if ((stop_at_line && begins_line && Ascii::IsUpper(m_raw[i])) || (follows_separator && is_in_previous_word))
            return i;
        is_in_previous_word = has_passed_separator && !follows_separator;
        has_passed_separator = has_passed_separator || follows_separator;
    }
    return is_in_previous_word ? limit : begin;
}

size_t SearchText::FindContextEnd(size_t end) const {
    for (int count = 0; end < m_raw.size(); ++end)
        if (IsWordSeparator(m_raw[end]) && ++count == e_separators_behind)
            return end + (end + 1 == m_raw.size() || IsWordSeparator(m_raw[end + 1]));
    return end;
}

}  // namespace vnx::PDF
