#pragma once

#include <vector>

#include "Common/CancelFlag.h"
#include "PDF/Text/Layout/TextBlocks.h"

namespace vnx::PDF {

/// Makes lines, paragraphs and flows of a page's runs. Content order is mostly reading order, so runs are joined as
/// they come, and the passes over the whole page have few blocks left to look at.
class LayoutBuilder {
public:
    LayoutBuilder(BlockArena& arena, bool removes_repeats, bool is_right_to_left)
        : m_arena(arena), m_removes_repeats(removes_repeats), m_is_right_to_left(is_right_to_left) {}

    /// Each orientation is laid out by itself. `pos_adjustment` is that of the run's element, in reading direction.
    void AddRun(TRun* run, int orientation, double pos_adjustment);
    /// After a cancel, what was laid out until then.
    std::vector<TextBlockList> Finish(const Common::CancelFlag* cancel);

private:
    struct Layout {
        int orientation;
        std::vector<Block*> blocks;
    };

    bool GoesOn(const TRun& last, const TRun& run, double pos_adjustment) const;
    bool JoinLine(TRun* run, double pos_adjustment);
    void EndLine();
    bool IsInMargin(const Block& block, const Block& text) const;
    bool JoinParagraph(Block* line);
    bool BreaksByIndent(const Block& line);
    void StartGroup(Block* line);
    void FlushGroup();
    void SeparateColumns(Layout& layout);
    std::vector<Block*>& GetBlocks();

    BlockArena& m_arena;
    const bool m_removes_repeats;
    const bool m_is_right_to_left;
    std::vector<Layout> m_layouts;  // in the order in which they were met

    TRun* mp_previous = nullptr;
    size_t m_repeated_glyph = 0;  // of that run, the last one that was drawn again; they come in its order
    int m_orientation = 0;        // of the line and the group
    Block* mp_line = nullptr;     // the one that is being written
    std::vector<Block*> m_group;  // the lines before it that may become one paragraph
    double m_mean_size = 0;
    double m_line_step = 0;           // 0 while unknown
    bool m_last_starts_next = false;  // the group's last block is nearer to what follows than to the group
};

}  // namespace vnx::PDF
