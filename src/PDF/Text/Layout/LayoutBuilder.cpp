#include "PDF/Text/Layout/LayoutBuilder.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Common/Numeric.h"
#include "PDF/Text/Layout/BuildFlows.h"
#include "PDF/Text/Layout/MergeBlocks.h"

namespace vnx::PDF {
namespace {

constexpr double e_widest_blank = 5;  // in ems

double CenterX(const Block& block) { return (block.box.x1 + block.box.x2) / 2; }

struct Place {
    size_t index;
    const TRun& neighbour;
};

/// Where a run would stand in a line, or beside a single run. That is at one of the ends, unless the text before it
/// was put in front and now goes on.
Place FindPlace(const Block& block, const TRun& run) {
    const bool starts_later = run.box.x1 > block.box.x1;
    if (block.kind == Block::e_run)
        return {starts_later ? 1u : 0u, static_cast<const TRun&>(block)};
    const auto& runs = static_cast<const TLine&>(block).runs;
    if (!starts_later)
        return {0, *runs.front()};
    if (run.previous != runs.back()) {
        const size_t next = std::ranges::find(runs, run.previous) - runs.begin() + 1;
        if (next < runs.size() && run.box.x1 > run.previous->box.x1 && run.box.x1 < runs[next]->box.x1)
            return {next, *run.previous};
    }
    return {runs.size(), *runs.back()};
}

}  // namespace

void LayoutBuilder::AddRun(TRun* run, int orientation, double pos_adjustment) {
    const bool goes_on = !m_group.empty() && orientation == m_orientation;
    if (goes_on && m_removes_repeats && AbsorbRepeat(*m_group.back(), *run))
        return;
    run->previous = std::exchange(mp_previous, run);
    if (goes_on && (JoinLine(run, pos_adjustment) || JoinParagraph(run)))
        return;
    StartGroup(run);
    m_orientation = orientation;
}

bool LayoutBuilder::CanJoinOnLine(const TRun& last, const TRun& run, double pos_adjustment) const {
    if (std::abs(last.baseline - run.baseline) > 0.55 * std::max(last.size, run.size) ||
        std::abs(last.size - run.size) > 0.6 * last.size)
        return false;

    const double gap = GapX(last.box, run.box);
    if (gap < 0.03 * last.size) {
        const bool is_drawn_over =
            -gap > 0.3 * last.size && (CenterX(last) > CenterX(run) || CenterX(last) >= run.box.x1);
        return m_is_right_to_left || !is_drawn_over || last.glyphs.size() < 2 || run.glyphs.size() < 2;
    }

    // Justifying a narrow column stretches its blanks far.
    if (run.is_next_word && run.previous == &last && run.box.x1 > last.box.x1 && gap <= e_widest_blank * last.size &&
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
    Block*& last = m_group.back();
    if (last->kind == Block::e_line && static_cast<TLine*>(last)->runs.size() >= e_max_neighbours)
        return false;
    const auto [index, neighbour] = FindPlace(*last, *run);
    if (!CanJoinOnLine(neighbour, *run, pos_adjustment))
        return false;
    TLine* line = m_arena.AsLine(last);
    line->InsertRun(index, run);
    last = line;
    m_mean_size = line->size;
    return true;
}

bool LayoutBuilder::JoinParagraph(TRun* run) {
    const Block& last = *m_group.back();
    const double overlap = -GapX(last.box, run->box);
    const double step = last.box.y1 - run->box.y1;
    if (std::abs(m_mean_size - run->size) > 0.6 * last.size || overlap <= 0 || overlap < 0.7 * run->box.Width() ||
        std::abs(step) > 4 * last.size || std::abs(step) < 0.5 * last.size)
        return false;
    if (m_line_step != 0) {
        const double ratio = step / m_line_step;
        m_last_starts_next = ratio >= 0 && ratio < 0.7;
        if (ratio < 0.7 || ratio > 1.45)
            return false;
    }

    const auto count = static_cast<double>(m_group.size());
    m_mean_size = (count * m_mean_size + run->size) / (count + 1);
    m_line_step = m_line_step == 0 ? step : (count * m_line_step + step) / (count + 1);
    m_group.push_back(run);
    return true;
}

void LayoutBuilder::StartGroup(TRun* run) {
    Block* carried = std::exchange(m_last_starts_next, false) ? m_group.back() : nullptr;
    if (carried)
        m_group.pop_back();
    FlushGroup();
    if (carried)
        m_group.push_back(carried);
    m_group.push_back(run);
    m_mean_size = run->size;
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

    const auto layout = std::ranges::find(m_layouts, m_orientation, &Layout::orientation);
    (layout != m_layouts.end() ? *layout : m_layouts.emplace_back(Layout{m_orientation, {}})).blocks.push_back(block);
}

std::vector<TextBlockList> LayoutBuilder::Finish(const Common::CancelFlag* cancel) {
    FlushGroup();
    std::vector<TextBlockList> flows;
    for (Layout& layout : m_layouts) {
        MergeBlocks(layout.blocks, m_arena, m_removes_repeats, cancel);
        BuildFlows(layout.blocks, flows, cancel);
        if (Common::IsCancelled(cancel))
            break;
    }
    return flows;
}

}  // namespace vnx::PDF
