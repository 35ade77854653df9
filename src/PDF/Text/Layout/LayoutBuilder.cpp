#include "PDF/Text/Layout/LayoutBuilder.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Common/Ascii.h"
#include "Common/Numeric.h"
#include "PDF/Text/Layout/BuildFlows.h"
#include "PDF/Text/Layout/CutColumns.h"
#include "PDF/Text/Layout/MergeBlocks.h"

namespace vnx::PDF {
namespace {

/// The runs of a line between which another one stands; either may be missing.
struct Place {
    size_t index;
    const TRun *left, *right;
};

/// Accents and other marks are drawn over their letters, one right after the other. So are shadows, but these repeat
/// them. A vowel sign may stand for its whole syllable.
bool AreLetterAndMark(const TRun& first, const TRun& second) {
    return second.previous == &first && std::min(first.glyphs.size(), second.glyphs.size()) == 1 &&
           !std::ranges::equal(first.glyphs, second.glyphs, {}, &TextGlyph::unit, &TextGlyph::unit);
}

/// By their ink, which some Indic vowel signs stretch over the next letters, and by the room that they take.
bool Overlap(const TRun& a, const TRun& b) {
    const double overlap = std::min(-GapX(a.box, b.box), std::min(a.end, b.end) - std::max(a.start, b.start));
    return overlap > std::min({0.3 * std::max(a.size, b.size), 0.5 * a.box.Width(), 0.5 * b.box.Width()});
}

/// What follows a piece in the content stays behind it while the two start at about one place, or one covers the other:
/// marks and their letters do so. Where text is read from the right, its marks are with their letters already.
bool StandsBefore(const TRun& run, const TRun& other, bool is_right_to_left) {
    const double step_back = other.box.x1 - run.box.x1, overlap = -GapX(run.box, other.box);
    return step_back >= 0 && (is_right_to_left || !(run.previous == &other &&
                                                    (step_back < 0.1 * run.size ||
                                                     overlap > 0.5 * std::min(run.box.Width(), other.box.Width()))));
}

Place FindPlace(const Block& line, const TRun& run, bool is_right_to_left) {
    if (line.kind == Block::e_run) {
        const TRun& other = static_cast<const TRun&>(line);
        return StandsBefore(run, other, is_right_to_left) ? Place{0, nullptr, &other} : Place{1, &other, nullptr};
    }
    const auto& runs = static_cast<const TLine&>(line).runs;
    size_t index = runs.size();
    while (index > 0 && StandsBefore(run, *runs[index - 1], is_right_to_left))
        --index;
    return {index, index > 0 ? runs[index - 1] : nullptr, index < runs.size() ? runs[index] : nullptr};
}

double CenterX(const Block& block) { return (block.box.x1 + block.box.x2) / 2; }

/// Whether two runs could share a line, however far apart they are.
bool AreLevel(const TRun& left, const TRun& right) {
    const double size = std::max(left.size, right.size);
    return std::abs(left.baseline - right.baseline) <= 0.55 * size && std::abs(left.size - right.size) <= 0.6 * size;
}

/// A long line without the gaps of a table.
bool IsProse(const Block& line) {
    if (line.box.Width() < 10 * line.size)
        return false;
    const auto is_gap = [](const TRun* left, const TRun* right) { return right->box.x1 - left->box.x2 > right->size; };
    return line.kind == Block::e_run || std::ranges::adjacent_find(static_cast<const TLine&>(line).runs, is_gap) ==
                                            static_cast<const TLine&>(line).runs.end();
}

bool StandBesideEachOther(const Block& a, const Block& b) {
    return GapX(a.box, b.box) > 0 && -GapY(a.box, b.box) > 0.5 * std::min(a.box.Height(), b.box.Height());
}

}  // namespace

void LayoutBuilder::AddRun(TRun* run, int orientation, double pos_adjustment) {
    const bool goes_on = mp_line && orientation == m_orientation;
    if (goes_on && m_removes_repeats && AbsorbRepeat(*mp_line, *run))
        return;
    // Bold and shadowed headings may have one letter drawn twice. It is no accent of the word.
    if (m_removes_repeats && mp_previous) {
        if (AbsorbLetter(*mp_previous, *run, m_repeated_glyph))
            return;
        if (size_t place = 0; AbsorbLetter(*run, *mp_previous, place))
            m_arena.SetText(*mp_previous, {});
    }
    run->previous = std::exchange(mp_previous, run);
    m_repeated_glyph = 0;
    if (goes_on && IsInMargin(*mp_line, *run))
        GetBlocks().push_back(std::exchange(mp_line, run));
    else if (goes_on && JoinLine(run, pos_adjustment))
        return;
    EndLine();
    if (orientation != m_orientation)
        FlushGroup();
    m_orientation = orientation;
    mp_line = run;
}

/// Whether a run is near enough to the end of a line to go on with it.
bool LayoutBuilder::GoesOn(const TRun& last, const TRun& run, double pos_adjustment) const {
    const double gap = GapX(last.box, run.box);
    if (gap < 0.03 * last.size)
        return true;
    // The cells of a table, or the words of a justified line. Those that are read from the right are drawn either way.
    if ((m_is_right_to_left || (run.previous == &last && run.box.x1 > last.box.x1)) &&
        std::abs(last.baseline - run.baseline) < 0.01 * last.size)
        return true;

    // A gap that a text array makes is more likely one between words than one between columns.
    const auto [narrow, wide] = std::minmax({last.GetGlyphWidth(), run.GetGlyphWidth()});
    const double widths = pos_adjustment == 0 ? 3 : pos_adjustment > 0 ? 1.5 : 5;
    if (gap > (m_is_right_to_left ? 0.75 * narrow : widths * wide))
        return false;
    const bool is_level = -GapY(last.box, run.box) >= 0.2 * UniteBoxes(last.box, run.box).Height();
    return is_level || gap <= wide || Common::AlmostEqual(last.baseline, run.baseline);
}

bool LayoutBuilder::JoinLine(TRun* run, double pos_adjustment) {
    if ((mp_line->kind == Block::e_line && static_cast<TLine*>(mp_line)->runs.size() >= e_max_neighbours) ||
        IsInMargin(*run, *mp_line))
        return false;
    const auto [index, left, right] = FindPlace(*mp_line, *run, m_is_right_to_left);
    const auto is_beside = [&](const TRun* neighbour) {
        return !neighbour || (AreLevel(*neighbour, *run) &&
                              (m_is_right_to_left || !Overlap(*neighbour, *run) || AreLetterAndMark(*neighbour, *run) ||
                               (neighbour == left && CenterX(*left) < run->box.x1)));
    };
    if (!is_beside(left) || !is_beside(right) ||
        (!(left && right) && !GoesOn(left ? *left : *right, *run, pos_adjustment)))
        return false;
    TLine* line = m_arena.AsLine(mp_line);
    line->InsertRun(index, run);
    mp_line = line;
    return true;
}

/// The line is whole: it goes on with the paragraph, or starts one. What stands in the margin does neither.
void LayoutBuilder::EndLine() {
    Block* line = std::exchange(mp_line, nullptr);
    if (line && !m_group.empty() && StandBesideEachOther(*line, *m_group.back()))
        GetBlocks().push_back(line);
    else if (line && !JoinParagraph(line))
        StartGroup(line);
}

/// Whether `block` is just a number, to the left of a paragraph that `text` goes on with.
bool LayoutBuilder::IsInMargin(const Block& block, const Block& text) const {
    if (m_group.empty() || block.kind != Block::e_run || text.box.x1 - block.box.x2 < text.size)
        return false;
    const auto& glyphs = static_cast<const TRun&>(block).glyphs;
    const Block& last = *m_group.back();
    return glyphs.size() <= 4 && std::ranges::all_of(glyphs, Ascii::IsDigit, &TextGlyph::unit) &&
           block.box.x2 < last.box.x1 && text.box.x1 < last.box.x1 + 0.2 * text.size && IsProse(last) && IsProse(text);
}

bool LayoutBuilder::JoinParagraph(Block* line) {
    if (m_group.empty())
        return false;
    const Block& last = *m_group.back();
    const double overlap = -GapX(last.box, line->box);
    const double step = last.box.y1 - line->box.y1;
    if (std::abs(m_mean_size - line->size) > 0.6 * last.size || overlap <= 0 || overlap < 0.7 * line->box.Width() ||
        step > 4 * last.size || step < 0.5 * last.size)
        return false;
    if (m_line_step != 0) {
        const double ratio = step / m_line_step;
        m_last_starts_next = ratio >= 0 && ratio < 0.7;
        if (ratio < 0.7 || ratio > 1.45 || BreaksByIndent(*line))
            return false;
    }

    const auto count = static_cast<double>(m_group.size());
    m_mean_size = (count * m_mean_size + line->size) / (count + 1);
    m_line_step = m_line_step == 0 ? step : (count * m_line_step + step) / (count + 1);
    m_group.push_back(line);
    return true;
}

/// Whether the lines before, of which there are two at least, and the next one show that a paragraph has begun.
bool LayoutBuilder::BreaksByIndent(const Block& line) {
    const Block &first = *m_group.front(), &last = *m_group.back();
    if (IsIndented(line, last))
        return true;
    if (!IsIndented(last, line))
        return false;
    // Either a list, whose items begin further left than they go on, or a single line and then a first one.
    const bool is_list = IsIndented(last, first);
    m_last_starts_next = !is_list && last.box.x2 > line.box.x2 - last.size;
    return is_list || m_last_starts_next;
}

void LayoutBuilder::StartGroup(Block* line) {
    Block* carried = std::exchange(m_last_starts_next, false) ? m_group.back() : nullptr;
    if (carried)
        m_group.pop_back();
    FlushGroup();
    if (carried)
        m_group.push_back(carried);
    m_group.push_back(line);
    m_mean_size = line->size;
    m_line_step = 0;
}

void LayoutBuilder::FlushGroup() {
    if (m_group.empty())
        return;
    Block* block = m_group.front();
    for (Block* next : std::span(m_group).subspan(1)) {
        TPara* paragraph = m_arena.AsParagraph(block);
        paragraph->AddLine(m_arena.AsLine(next));
        block = paragraph;
    }
    m_group.clear();
    GetBlocks().push_back(block);
}

std::vector<Block*>& LayoutBuilder::GetBlocks() {
    const auto layout = std::ranges::find(m_layouts, m_orientation, &Layout::orientation);
    return (layout != m_layouts.end() ? *layout : m_layouts.emplace_back(Layout{m_orientation, {}})).blocks;
}

/// Only a whole page shows its columns. Their lines become paragraphs as if each column had been drawn by itself.
void LayoutBuilder::SeparateColumns(Layout& layout) {
    m_orientation = layout.orientation;
    for (const std::vector<Block*>& column : CutColumns(layout.blocks, m_arena)) {
        for (Block* line : column) {
            mp_line = line;
            EndLine();
        }
        FlushGroup();
    }
}

std::vector<TextBlockList> LayoutBuilder::Finish(const Common::CancelFlag* cancel) {
    EndLine();
    FlushGroup();
    std::vector<TextBlockList> flows;
    for (Layout& layout : m_layouts) {
        if (!m_is_right_to_left)
            SeparateColumns(layout);
        MergeBlocks(layout.blocks, m_arena, m_removes_repeats, cancel);
        BuildFlows(layout.blocks, flows, cancel);
        if (Common::IsCancelled(cancel))
            break;
    }
    return flows;
}

}  // namespace vnx::PDF
