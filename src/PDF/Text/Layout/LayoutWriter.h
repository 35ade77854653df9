#pragma once

#include <vector>

#include "PDF/Text/Layout/TextBlocks.h"
#include "PDF/Text/TextExtractorImpl.h"

namespace vnx::PDF {

/// An opaque image, which hides the text drawn before it.
struct OccluderRect {
    uint64_t element_index;
    CommonRect box;
};

/// Writes flows into the store. Here it is decided where words end, and how high each character is.
class LayoutWriter {
public:
    /// The occluders are in the order in which they are drawn.
    LayoutWriter(TextExtractorImpl& store, std::span<const OccluderRect> occluders, bool is_right_to_left)
        : m_store(store), m_occluders(occluders), m_is_right_to_left(is_right_to_left) {}

    void WriteFlow(const TextBlockList& flow);

private:
    /// Runs that nothing parts.
    struct Word {
        std::span<TRun* const> runs;
        bool reads_from_left;
        size_t phrase_length = 0;  ///< of words from the left that begin here, within text from the right
    };

    void WriteLine(std::span<TRun* const> runs, int paragraph);
    void OrderFromTheRight();
    static size_t FindPhraseEnd(std::span<const Word> words);
    void WritePhrase(std::span<const Word> words);
    void WriteWord(const Word& word);
    void WriteGlyphs(const TRun& run, std::span<const TextGlyph> glyphs);
    bool StartsWord(const TRun& before, double word_end, const TRun& run) const;
    std::span<const OccluderRect> FindOccluders(const TRun& run) const;

    TextExtractorImpl& m_store;
    std::span<const OccluderRect> m_occluders;
    bool m_is_right_to_left;
    std::vector<Word> m_words;  // of the line
    bool m_is_arabic = false;   // that line: there, signs on numbers are turned round
    bool m_has_blanks = false;  // that line, as drawn
    int m_flow_count = 0;
    int m_paragraph_count = 0;
};

/// In page space.
TextQuad GetRunsQuad(std::span<TRun* const> runs);

}  // namespace vnx::PDF
