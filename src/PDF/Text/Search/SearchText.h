#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "PDF/Text/TextExtractorImpl.h"
#include "icu/RegularExpression.h"

namespace vnx::PDF {

using ICU::TextRange;

bool IsWordSeparator(char16_t unit);

/// Then a blank between the two means nothing. Wide digits and Latin letters are none.
bool AreIdeographs(char16_t before, char16_t next);

/// Syllables, between any two of which browsers end a line.
bool AreKorean(char16_t before, char16_t next);

/// Curly quotation marks become straight ones.
char16_t FoldQuote(char16_t unit);

/// A page's text in two forms. The raw text, from which results are cut, has the lines joined: by a blank, or by
/// nothing beside a hyphen. The search text is the raw one with quotes folded, without blanks between ideographs, and
/// as the pattern asks, in lower case and without the marks that lines may add: hyphens, and blanks between syllables
/// of Korean.
class SearchText {
public:
    struct Form {
        bool drops_marks, folds_case;
        bool operator==(const Form&) const = default;
    };

    /// A hyphen or a Korean blank that the search text lacks.
    struct Mark {
        size_t next_unit;  ///< the unit of the search text before which it stood
        bool ends_line;
    };

    SearchText(std::shared_ptr<const TextExtractorImpl> store, Form form);

    const std::shared_ptr<const TextExtractorImpl>& GetStore() const { return mp_store; }
    Form GetForm() const { return m_form; }
    std::u16string_view Get() const { return m_search; }
    size_t Size() const { return m_search.size(); }

    // The marks that stood before the units from `first` to `last`, both included.
    std::span<const Mark> GetHyphens(size_t first, size_t last) const { return GetMarks(m_hyphens, first, last); }
    std::span<const Mark> GetKoreanBlanks(size_t first, size_t last) const {
        return GetMarks(m_korean_blanks, first, last);
    }
    /// Whether a word may begin or end before this unit of the search text.
    bool IsWordBoundary(size_t unit) const;

    /// The raw text of a range of the search text, with or without the hyphens at its two ends.
    TextRange ToRaw(TextRange range, bool with_leading_hyphens, bool with_trailing_hyphens) const;

    // These take ranges of the raw text.
    std::u16string_view GetRaw(TextRange range) const;
    std::vector<int32_t> GetSourceOffsets(TextRange range) const;
    /// Wider by a word before it and some behind it. With `stop_at_line`, a capital that begins a line is far enough.
    TextRange GetContext(TextRange range, bool stop_at_line) const;

private:
    static std::span<const Mark> GetMarks(const std::vector<Mark>& marks, size_t first, size_t last);
    size_t FindContextBegin(size_t begin, bool stop_at_line) const;
    size_t FindContextEnd(size_t end) const;

    std::shared_ptr<const TextExtractorImpl> mp_store;
    Form m_form;
    std::u16string m_raw, m_search;
    std::vector<uint32_t> m_store_indices;  // for each unit of the raw text
    std::vector<uint32_t> m_raw_indices;    // for each unit of the search text
    std::vector<Mark> m_hyphens, m_korean_blanks;
    std::vector<size_t> m_dropped_blanks;  // the units of the search text before which they stood
};

}  // namespace vnx::PDF
