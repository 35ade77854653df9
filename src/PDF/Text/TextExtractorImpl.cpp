#include "PDF/Text/TextExtractorImpl.h"

#include <algorithm>

#include "Common/Unicode.h"
#include "PDF/Text/Characters.h"
#include "PDF/TextExtractor.h"

namespace vnx::PDF {
namespace {

/// So that a page with a style for each of its letters doesn't take quadratic time.
constexpr size_t e_max_styles_compared = 1000;

void AppendPoints(std::vector<double>& numbers, std::span<const Point> points, const Common::Matrix2D& matrix) {
    for (const Point point : points) {
        const auto [x, y] = matrix.Mult(point);
        numbers.insert(numbers.end(), {x, y});
    }
}

}  // namespace

const TextStyle* TextExtractorImpl::GetStyleAt(size_t char_index) const {
    const auto run = std::ranges::lower_bound(m_style_runs, char_index, {}, &StyleRun::last_char);
    return run == m_style_runs.end() ? nullptr : run->style;
}

TextQuad TextExtractorImpl::GetGlyphsQuad(const TextLineRecord& line, int first_glyph, int count) const {
    const int first_char = m_glyph_chars[first_glyph];
    const int last_char = m_glyph_chars[first_glyph + count - 1];
    if (!line.is_simple)
        return UnionQuadAligned(m_char_quads.GetRange(first_char, last_char - first_char + 1));
    CommonRect box = GetQuadBBox(m_char_quads[first_char]);
    for (int i = first_char + 1; i <= last_char; ++i)
        box = UniteBoxes(box, GetQuadBBox(m_char_quads[i]));
    return BoxToQuad({box.x1, line.quad[0].y, box.x2, line.quad[2].y});
}

std::vector<double> TextExtractorImpl::ExportStructure(const Common::Matrix2D& matrix) const {
    std::vector<double> numbers;
    const bool is_level = matrix.m_b == 0 && matrix.m_c == 0;
    if (!m_lines.empty())
        numbers.push_back(static_cast<double>(m_lines.size()));
    for (const TextLineRecord& line : m_lines) {
        const size_t start = numbers.size();
        const bool has_boxes = is_level && line.is_simple && line.word_count > 0;
        numbers.push_back(has_boxes ? line.word_count : -line.word_count);
        numbers.push_back(0);
        const Point corners[] = {line.quad[0], line.quad[2]};
        AppendPoints(numbers, has_boxes ? std::span<const Point>(corners) : line.quad, matrix);
        for (const TextWordRecord& word : GetWords(line)) {
            for (const int number : {word.glyph_count, word.first_char, word.char_count})
                numbers.push_back(number);
            const TextQuad quad = GetGlyphsQuad(line, word.first_glyph, word.glyph_count);
            if (has_boxes)
                numbers.insert(numbers.end(), {matrix.Mult(quad[0]).x, matrix.Mult(quad[1]).x});
            else
                AppendPoints(numbers, quad, matrix);
        }
        numbers[start + 1] = static_cast<double>(numbers.size() - start);
    }
    return numbers;
}

void TextExtractorImpl::Reset(uint32_t flags) {
    m_flags = flags;
    m_mirror = {};
    m_text.clear();
    m_source_offsets.clear();
    m_unread.clear();
    m_char_quads.Clear();
    m_glyph_chars.clear();
    m_words.clear();
    m_lines.clear();
    m_styles.clear();
    m_style_runs.clear();
    mp_style = nullptr;
    m_word_char = m_word_glyph = 0;
}

void TextExtractorImpl::Reserve(size_t char_count, size_t run_count) {
    const size_t unit_count = 2 * char_count;  // with the separators
    m_source_offsets.reserve(unit_count);
    m_char_quads.Reserve(unit_count, run_count);
    m_glyph_chars.reserve(char_count);
    m_lines.reserve(run_count);
}

void TextExtractorImpl::BeginLine(const TextQuad& quad, bool is_simple, int flow, int paragraph) {
    m_lines.push_back({is_simple ? BoxToQuad(GetQuadBBox(quad)) : quad, static_cast<int>(m_words.size()), 0, flow,
                       paragraph, is_simple, false});
}

void TextExtractorImpl::SetStyle(const TextStyle& style) {
    if (mp_style && mp_style->IsLike(style))
        return;
    const auto last = m_styles.rbegin() + std::min(m_styles.size(), e_max_styles_compared);
    const auto known =
        std::find_if(m_styles.rbegin(), last, [&](const TextStyle& other) { return other.IsLike(style); });
    mp_style = known != last ? &*known : &m_styles.emplace_back(style);
}

void TextExtractorImpl::AppendUnit(char16_t unit, int32_t source_offset) {
    m_style_runs.back().last_char = m_text.size();
    m_text.push_back(unit);
    m_source_offsets.push_back(source_offset);
}

void TextExtractorImpl::AddChar(char16_t unit, int32_t source_offset, const CommonRect& box,
                                const Common::Matrix2D& matrix, bool is_vertical) {
    const bool stands_alone = (m_flags & TextExtractor::e_punct_break) && IsPunctuation(unit);
    if (stands_alone)
        EndWord();
    if (m_style_runs.empty() || m_style_runs.back().style != mp_style)
        m_style_runs.push_back({0, mp_style});
    m_glyph_chars.push_back(static_cast<int>(m_text.size()));
    const auto append = [&](char16_t letter) {
        AppendUnit(letter, source_offset);
        m_char_quads.Append(box, matrix, is_vertical);
    };
    if (IsLigature(unit) && !(m_flags & TextExtractor::e_no_ligature_exp)) {
        for (const char16_t letter : Uni::DecomposeLigature(unit))
            append(letter);
    } else {
        append(unit);
    }
    if (stands_alone)
        EndWord();
}

void TextExtractorImpl::EndWord() {
    const int end_char = static_cast<int>(m_text.size()), end_glyph = static_cast<int>(m_glyph_chars.size());
    if (end_glyph == m_word_glyph)
        return;
    m_words.push_back({m_word_char, end_char - m_word_char, m_word_glyph, end_glyph - m_word_glyph});
    ++m_lines.back().word_count;
    AppendUnit(' ', e_word_end);
    m_char_quads.RepeatLast();
    m_word_char = end_char + 1;
    m_word_glyph = end_glyph;
}

void TextExtractorImpl::EndLine() {
    EndWord();
    TextLineRecord& line = m_lines.back();
    if (line.word_count == 0)
        return m_lines.pop_back();
    m_text.back() = '\n';
    m_source_offsets.back() = e_line_end;
    line.ends_with_hyphen = m_text.size() >= 4 && m_words.back().char_count > 1 && IsHyphen(m_text[m_text.size() - 2]);
}

}  // namespace vnx::PDF
