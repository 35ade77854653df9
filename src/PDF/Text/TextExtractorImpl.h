#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Common/Matrix2D.h"
#include "PDF/Text/CharQuads.h"
#include "PDF/Text/TextStyle.h"

namespace vnx::PDF {

struct TextWordRecord {
    int first_char, char_count;  ///< without the separator
    int first_glyph, glyph_count;
};

struct TextLineRecord {
    TextQuad quad;
    int first_word, word_count;
    int flow, paragraph;
    bool is_simple;
    bool ends_with_hyphen;
};

/// Source offsets from the first to the one before `end`.
struct SourceRange {
    int32_t first, end;
};

/// The extracted text of one page, in flat arrays. `TextExtractor::Line(store, 0)` walks it.
class TextExtractorImpl {
public:
    /// The source offsets of the separators.
    static constexpr int32_t e_word_end = -1, e_line_end = -2;

    /// Every word is followed by one separator: a blank, or a line feed after the last of its line.
    std::u16string_view GetText() const { return m_text; }
    /// One for each unit of the text: where its code starts among all bytes that the page's content shows.
    std::span<const int32_t> GetSourceOffsets() const { return m_source_offsets; }
    /// What was left out because it is hidden, in order. Its characters have offsets all the same.
    std::span<const SourceRange> GetUnread() const { return m_unread; }
    /// One for each unit of the text. A separator has that of the unit before it.
    const CharQuads& GetCharQuads() const { return m_char_quads; }
    /// Equal styles have one address. Null past the end of the text.
    const TextStyle* GetStyleAt(size_t char_index) const;

    std::span<const TextLineRecord> GetLines() const { return m_lines; }
    std::span<const TextWordRecord> GetWords() const { return m_words; }
    std::span<const TextWordRecord> GetWords(const TextLineRecord& line) const {
        return GetWords().subspan(line.first_word, line.word_count);
    }
    /// The first unit of the text that stands for a glyph.
    int GetGlyphCharIndex(int glyph) const { return m_glyph_chars[glyph]; }
    /// Around some glyphs of one word of the line.
    TextQuad GetGlyphsQuad(const TextLineRecord& line, int first_glyph, int count) const;

    /// Maps page space to that of all geometry here, and back as well: the identity, unless read right to left.
    const Common::Matrix2D& GetMirror() const { return m_mirror; }

    /// Lines and words as numbers, their geometry mapped by the matrix: the line count, then for each line its word
    /// count (negative unless it is simple and stays level), how many numbers it takes, and its box or else its
    /// quadrilateral; in it for each word its glyph count, first character, character count, and its two x or else its
    /// quadrilateral.
    std::vector<double> ExportStructure(const Common::Matrix2D& matrix) const;

    // Writing

    /// `flags` are `TextExtractor::ProcessingFlags`. The memory is kept for the next page.
    void Reset(uint32_t flags);
    /// Growing step by step would touch twice the memory.
    void Reserve(size_t char_count, size_t run_count);
    void SetMirror(const Common::Matrix2D& mirror) { m_mirror = mirror; }
    void SetUnread(std::vector<SourceRange> unread) { m_unread = std::move(unread); }
    /// For fonts of styles that the page's document doesn't own.
    void KeepFontsAlive(std::shared_ptr<void> owner) { mp_font_owner = std::move(owner); }
    void BeginLine(const TextQuad& quad, bool is_simple, int flow, int paragraph);
    /// Holds for the characters that follow.
    void SetStyle(const TextStyle& style);
    /// See `CharQuads::Append`.
    void AddChar(char16_t unit, int32_t source_offset, const CommonRect& box, const Common::Matrix2D& matrix,
                 bool is_vertical);
    /// Does nothing when no word was begun.
    void EndWord();
    void EndLine();

private:
    struct StyleRun {
        size_t last_char;
        const TextStyle* style;
    };

    void AppendUnit(char16_t unit, int32_t source_offset);

    uint32_t m_flags = 0;
    Common::Matrix2D m_mirror;
    std::u16string m_text;
    std::vector<int32_t> m_source_offsets;
    std::vector<SourceRange> m_unread;
    CharQuads m_char_quads;
    std::vector<int> m_glyph_chars;
    std::vector<TextWordRecord> m_words;
    std::vector<TextLineRecord> m_lines;
    std::deque<TextStyle> m_styles;
    std::vector<StyleRun> m_style_runs;
    std::shared_ptr<void> mp_font_owner;

    const TextStyle* mp_style = nullptr;  // of the next character
    int m_word_char = 0;                  // where the word being written starts
    int m_word_glyph = 0;
};

}  // namespace vnx::PDF
