#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "PDF/Highlights.h"
#include "PDF/Text/TextQuad.h"

namespace vnx::PDF {

class TextExtractorImpl;

/// The extracted text of a page, looked at by the source offsets of its characters: highlights count in those.
class SourceIndex {
public:
    SourceIndex(std::shared_ptr<const TextExtractorImpl> store, int page_num);

    int GetPageNumber() const { return m_page_num; }
    /// Whether the range begins and ends with a character of this text, as those of `FindRanges` do.
    bool HasEnds(const Highlights::Highlight& range) const;

    /// Appends what shows of a range, in page space. The first character may continue the last of `runs`.
    void AppendRuns(const Highlights::Highlight& range, std::vector<Highlights::Run>& runs) const;

    /// The ranges that cover the units with these source offsets, and no other character; one for each line at least.
    std::vector<Highlights::Highlight> FindRanges(std::span<const int32_t> offsets) const;

private:
    struct Character {
        int32_t offset;
        uint32_t index;  ///< in the store's text
    };

    std::vector<Character>::const_iterator FindFrom(int64_t offset) const;
    bool HasCharacterAt(int64_t offset) const;
    bool HasCharacterBetween(int32_t low, int32_t high) const;

    std::shared_ptr<const TextExtractorImpl> mp_store;
    int m_page_num;
    std::vector<Character> m_characters;  // by offset
};

}  // namespace vnx::PDF
