#pragma once

#include <compare>
#include <memory>
#include <optional>
#include <vector>

#include "PDF/Text/TextExtractorImpl.h"

namespace vnx::PDF {

/// A place between the characters of a page.
struct TextPosition {
    int line;  ///< among the lines of the store
    int word;  ///< among all its words
    int character;
    auto operator<=>(const TextPosition&) const = default;
};

/// The text of a page, prepared for finding what a pointer means: its lines are grouped into blocks that look like
/// columns, and measured in a frame in which most of the text runs level. Points are in the space of the store.
class SelectableText {
public:
    /// The store must have one character for each glyph.
    explicit SelectableText(std::shared_ptr<const TextExtractorImpl> store);

    const TextExtractorImpl& GetStore() const { return *mp_store; }
    /// No line is longer than a speck.
    bool IsEmpty() const { return m_blocks.empty(); }

    TextQuad GetWordQuad(const TextLineRecord& line, const TextWordRecord& word) const;
    TextQuad GetGlyphQuad(const TextLineRecord& line, int glyph) const;

    /// The corner before the first character, or that behind the last.
    Point GetEdge(bool at_end) const;

    /// What a drag from one point to the other covers, the earlier position first. None if that is nothing.
    std::optional<std::pair<TextPosition, TextPosition>> FindRange(Point from, Point to) const;

private:
    struct Block {
        CommonRect box;
        int first_line, last_line;
    };

    std::optional<double> FindDominantAngle() const;
    /// From the centre of one glyph to that of a later one; along a single glyph, its lower edge.
    Point GetDirection(const TextLineRecord& line, int first_glyph, int last_glyph) const;
    CommonRect GetLevelBox(const TextQuad& quad) const;
    CommonRect GetLineBox(int line) const { return GetLevelBox(mp_store->GetLines()[line].quad); }
    void BuildBlocks();

    // Their points are in the level frame.
    std::pair<const Block*, const Block*> FindStructuralBounds(Point from, Point to) const;
    const Block* FindBlockAt(Point point) const;
    static const Block* FindFarBlock(const Block* inside, const Block* first_hit, const Block* last_hit, Point outside);

    TextPosition Locate(const Block& block, Point point) const;

    std::shared_ptr<const TextExtractorImpl> mp_store;
    Common::Matrix2D m_to_level;
    std::vector<Block> m_blocks;
};

}  // namespace vnx::PDF
