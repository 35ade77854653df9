#pragma once

#include <cstdint>
#include <memory_resource>
#include <span>
#include <string_view>
#include <vector>

#include "Common/Matrix2D.h"
#include "PDF/Text/TextQuad.h"
#include "PDF/Text/TextStyle.h"

// What the layout of a page's text is made of. Blocks are compared as if all text ran to the right: their boxes are in
// page space turned by the angle of their text.
namespace vnx::PDF {

/// How many blocks at its height one block is compared with, and how many runs make a line. Legible pages stay below;
/// without it, text piled up at one place would take quadratic time.
inline constexpr size_t e_max_neighbours = 1000;

/// One UTF-16 unit of a shown glyph. It is measured in text space from the origin of its run's first glyph, for which
/// single precision is enough.
struct TextGlyph {
    CommonRect GetBox() const { return {left, bottom, right, top}; }

    float left, bottom, right, top;
    float origin_y;
    int32_t source_offset;
    char16_t unit;     ///< 0 says nothing
    bool starts_word;  ///< a blank parts it from the one before it in its run
};

/// What runs that follow each other mostly have in common.
struct RunFormat {
    TextStyle style;
    Common::Matrix2D glyph_matrix;  ///< from glyph units to text space, for a glyph at the origin
    const CommonRect* font_box;     ///< in glyph units; grows until the page is read

    bool operator==(const RunFormat&) const = default;
};

struct Block {
    enum Kind : uint8_t { e_run, e_line, e_paragraph };

    Kind kind;
    CommonRect box{};
    double size = 0;  ///< the font size; of several runs their mean
};

/// The glyphs of one text element, or of a stretch of it.
struct TRun : Block {
    TRun() : Block{e_run} {}

    /// The mean, but not much less than that of a narrow letter.
    double GetGlyphWidth() const {
        return std::max(0.3 * size, (box.x2 - box.x1) / static_cast<double>(glyphs.size()));
    }
    /// Of the font, or that along the line where type is narrowed.
    double GetEm() const { return em_width > 0 ? std::min(size, em_width) : size; }
    /// From the corner where a reader begins. `box` is measured like the glyphs.
    TextQuad GetQuad(const CommonRect& box) const {
        const TextQuad quad = MapBoxToQuad(FromStart(box), matrix);
        return is_vertical ? TurnedDown(quad) : quad;
    }
    CommonRect FromStart(const CommonRect& box) const {
        return is_upside_down ? CommonRect(box.x2, box.y2, box.x1, box.y1) : box;
    }

    /// What a box of the other is, measured like those of this run.
    CommonRect MeasureFrom(const TRun& other, const CommonRect& box) const;
    /// Takes in the place of another run, if that stands on the same line.
    void CoverAlongLine(const TRun& other);

    std::span<TextGlyph> glyphs;
    double baseline = 0;
    double start = 0, end = 0;       ///< of the baseline; italic and slanted glyphs reach beyond
    double em_width = 0;             ///< 0 in vertical writing and for Type 3 fonts, whose em can be anything
    double letter_gap = 0;           ///< what spacing puts between its letters, and behind the last one
    double blank_place = 0;          ///< of a blank before it
    const TRun* previous = nullptr;  ///< in the content
    bool has_blank_before = false;
    bool has_blank_after = false;
    bool is_kerned = false;  ///< a text array has moved it
    bool is_invisible = false;
    bool is_upright = false;
    bool is_vertical = false;  ///< each letter stands upright below the one before
    bool is_upside_down = false;
    uint64_t element_index = 0;
    const RunFormat* format = nullptr;

    CommonRect text_box;      ///< around the glyphs, measured as they are
    Common::Matrix2D matrix;  ///< from there to the page
};

struct TLine : Block {
    explicit TLine(std::pmr::memory_resource* memory) : Block{e_line}, runs(memory) {}

    void InsertRuns(size_t index, std::span<TRun* const> others);
    void InsertRun(size_t index, TRun* run) { InsertRuns(index, {&run, 1}); }

    std::pmr::vector<TRun*> runs;
};

struct TPara : Block {
    explicit TPara(std::pmr::memory_resource* memory) : Block{e_paragraph}, lines(memory) {}

    void AddLine(TLine* line);

    std::pmr::vector<TLine*> lines;
    double line_spacing = 0;  ///< 0 until there are two lines
};

/// Owns all blocks and glyphs of a page, and frees them at once.
class BlockArena {
public:
    TRun* NewRun(std::span<const TextGlyph> glyphs, const RunFormat& format);
    /// Makes one glyph of the run's, which stands for that text; it may be empty.
    void SetText(TRun& run, std::u16string_view text);
    /// Before the one at `index`. They must be measured as those of the run.
    void InsertGlyphs(TRun& run, size_t index, std::span<const TextGlyph> glyphs);
    /// A line is itself; a run gets a new one.
    TLine* AsLine(Block* run_or_line);
    /// A paragraph is itself; anything else gets a new one.
    TPara* AsParagraph(Block* block);

private:
    /// Gives large blocks in huge pages: on a map, touching small ones took a fifth of the time.
    class Heap final : public std::pmr::memory_resource {
        void* do_allocate(size_t size, size_t alignment) override;
        void do_deallocate(void* block, size_t, size_t) override;
        bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
    };

    Heap m_heap;
    std::pmr::monotonic_buffer_resource m_memory{32 << 10, &m_heap};
    std::pmr::polymorphic_allocator<> m_allocator{&m_memory};
    const RunFormat* mp_last_format = nullptr;
};

/// A run by itself counts as a line.
template <class Visit>
void ForEachLine(Block& block, Visit&& visit) {
    if (block.kind != Block::e_paragraph)
        return visit(block);
    for (TLine* line : static_cast<TPara&>(block).lines)
        visit(*line);
}

template <class Visit>
void ForEachRun(Block& block, Visit&& visit) {
    ForEachLine(block, [&](Block& line) {
        if (line.kind == Block::e_run)
            return visit(static_cast<TRun&>(line));
        for (TRun* run : static_cast<TLine&>(line).runs)
            visit(*run);
    });
}

/// Whether a line begins further right than the other, and isn't just centred as it is.
bool IsIndented(const Block& line, const Block& other);

/// Whether a run only repeats one of the block's, as in text made bold by drawing it twice. The run that it repeats
/// takes over its source offsets where they are the later ones.
bool AbsorbRepeat(Block& block, const TRun& run);

/// Whether a run is just a letter that the other one has, too, at the same place. The other takes over its source
/// offset where that is the later one. It is looked through from the glyph `place` on, which becomes that letter's.
bool AbsorbLetter(TRun& run, const TRun& letter, size_t& place);

/// A column: blocks in reading order.
struct TextBlockList {
    std::vector<Block*> blocks;
};

}  // namespace vnx::PDF
