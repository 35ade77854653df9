#include "PDF/Text/Layout/MergeBlocks.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>

#include "PDF/Text/Characters.h"

namespace vnx::PDF {
namespace {

using Blocks = std::vector<Block*>;

/// Sorted blocks lie all over the memory; on a map, waiting for each took a tenth of the time.
constexpr size_t e_prefetch_distance = 8;

void SortFromTop(Blocks& blocks) {
    struct Entry {
        double top, left;  // copied, since the blocks of a map don't fit into the processor's cache
        Block* block;
    };
    std::vector<Entry> entries;
    entries.reserve(blocks.size());
    for (Block* block : blocks)
        entries.push_back({block->box.y2, block->box.x1, block});
    std::ranges::stable_sort(
        entries, [](const Entry& a, const Entry& b) { return a.top != b.top ? a.top > b.top : a.left < b.left; });
    std::ranges::transform(entries, blocks.begin(), &Entry::block);
}

/// How far from a block others may lie that have to do with it.
struct Reach {
    double below, beside;
};

/// Offers each block to the earlier ones that reach it, until `join(earlier, block)` takes it. That may replace the
/// earlier one, or make it null. Tells whether any block was taken.
template <class GetReach, class Join>
bool Sweep(Blocks& blocks, const Common::CancelFlag* cancel, GetReach get_reach, Join join) {
    struct Active {
        CommonRect reach;  // kept here so that the blocks out of reach, which are most, needn't be looked at
        Block** block;
    };
    const auto activate = [&](Block*& block) {
        const auto [below, beside] = get_reach(*block);
        const CommonRect& box = block->box;
        return Active{CommonRect(box.x1 - beside, box.y1 - below, box.x2 + beside, box.y2), &block};
    };
    constexpr double e_gone = HUGE_VAL;

    std::vector<Active> actives;
    size_t purge_at = 16;
    bool has_joined = false;
    for (Block*& block : blocks) {
        if (Common::IsCancelled(cancel))
            break;
        if (const size_t ahead = &block - blocks.data() + e_prefetch_distance; ahead < blocks.size()) {
            __builtin_prefetch(blocks[ahead]);
            __builtin_prefetch(blocks[ahead] + 1);
        }
        const Active own = activate(block);
        for (Active& active : std::span(actives).last(std::min(actives.size(), e_max_neighbours))) {
            if (active.reach.y1 > own.reach.y2 || GapX(active.reach, own.reach) > 0 || !join(*active.block, *block))
                continue;
            active = *active.block ? activate(*active.block) : Active{CommonRect(0, e_gone, 0, e_gone), nullptr};
            block = nullptr;
            has_joined = true;
            break;
        }
        if (block)
            actives.push_back(own);
        if (actives.size() >= purge_at) {
            std::erase_if(actives, [&](const Active& active) { return active.reach.y1 > own.reach.y2; });
            purge_at = actives.size() + actives.size() / 8 + 16;
        }
    }
    std::erase(blocks, nullptr);
    return has_joined;
}

// Repeated text

/// Adds the runs of a line, or the one run, that don't repeat `earlier`; if that is all, the line as it is.
/// Tells whether any was left out.
bool AddWithoutRepeats(Block& line, Block& earlier, Blocks& loose) {
    const size_t start = loose.size();
    bool has_repeats = false;
    ForEachRun(line, [&](TRun& run) {
        if (AbsorbRepeat(earlier, run))
            has_repeats = true;
        else
            loose.push_back(&run);
    });
    if (!has_repeats) {
        loose.resize(start);
        loose.push_back(&line);
    }
    return has_repeats;
}

/// When `later` repeats runs of `earlier`, the rest of it goes to `loose`, and so do the lines of an earlier paragraph.
/// Lines stay whole where they can: only the content knows the order of letters that were placed one by one.
bool BreakUpRepeats(Block*& earlier, Block& later, Blocks& loose) {
    if (!BoxesTouch(earlier->box, later.box))
        return false;
    const size_t start = loose.size();
    bool has_repeats = false;
    ForEachLine(later, [&](Block& line) { has_repeats |= AddWithoutRepeats(line, *earlier, loose); });
    if (!has_repeats) {
        loose.resize(start);
        return false;
    }
    if (earlier->kind == Block::e_paragraph)
        ForEachLine(*std::exchange(earlier, nullptr), [&](Block& line) { loose.push_back(&line); });
    return true;
}

void RemoveRepeats(Blocks& blocks, const Common::CancelFlag* cancel) {
    Blocks loose;
    while (Sweep(
        blocks, cancel,
        [](const Block&) {
            return Reach{0, 0};
        },
        [&](Block*& earlier, Block& later) { return BreakUpRepeats(earlier, later, loose); })) {
        blocks.insert(blocks.end(), loose.begin(), loose.end());
        loose.clear();
        SortFromTop(blocks);
    }
}

// Lines

enum class Closeness { e_apart, e_level, e_near };

/// Whether two runs could share a line, and whether they are near enough to do so on their own.
Closeness Compare(const TRun& a, const TRun& b) {
    const double size = std::max(a.size, b.size), gap = GapX(a.box, b.box);
    if (std::abs(a.baseline - b.baseline) > 0.5 * size || std::abs(a.size - b.size) > 0.6 * size || -gap > 0.3 * size)
        return Closeness::e_apart;
    return gap <= 1.5 * std::max(a.GetGlyphWidth(), b.GetGlyphWidth()) ? Closeness::e_near : Closeness::e_level;
}

Reach GetLineReach(Block& block) {
    if (block.kind == Block::e_paragraph)
        return {-HUGE_VAL, 0};
    double beside = 0;
    if (block.kind == Block::e_run)
        beside = static_cast<TRun&>(block).GetGlyphWidth();
    else
        beside = std::max(static_cast<TLine&>(block).runs.front()->GetGlyphWidth(),
                          static_cast<TLine&>(block).runs.back()->GetGlyphWidth());
    return {0.5 * block.size, 1.5 * beside};
}

/// Calls `visit(index, runs)`, from the last on, for those of the other runs that stand in one gap of a line. Stops
/// when it answers false.
template <class Visit>
bool ForEachGap(const TLine& line, std::span<TRun* const> others, Visit visit) {
    const auto stands_before = [&](const TRun* run, size_t index) {
        return index > 0 && run->box.x1 < line.runs[index - 1]->box.x1;
    };
    for (size_t index = line.runs.size(); !others.empty();) {
        while (stands_before(others.back(), index))
            --index;
        size_t count = 1;
        while (count < others.size() && !stands_before(others[others.size() - count - 1], index))
            ++count;
        if (!visit(index, others.last(count)))
            return false;
        others = others.first(others.size() - count);
    }
    return true;
}

/// The other runs must fit where they stand: in gaps, or near an end.
bool FitsIntoLine(const TLine& line, std::span<TRun* const> others) {
    bool is_near = false, is_inside = true;
    const auto fits = [&](size_t index, std::span<TRun* const> runs) {
        const Closeness left = index > 0 ? Compare(*line.runs[index - 1], *runs.front()) : Closeness::e_level;
        const Closeness right =
            index < line.runs.size() ? Compare(*runs.back(), *line.runs[index]) : Closeness::e_level;
        is_near |= left == Closeness::e_near || right == Closeness::e_near;
        is_inside &= index > 0 && index < line.runs.size();
        return left != Closeness::e_apart && right != Closeness::e_apart;
    };
    return ForEachGap(line, others, fits) && (is_near || is_inside);
}

bool AddToLine(TLine& line, std::span<TRun* const> others) {
    if (!FitsIntoLine(line, others))
        return false;
    return ForEachGap(line, others, [&](size_t index, std::span<TRun* const> runs) {
        line.InsertRuns(index, runs);
        return true;
    });
}

/// The line that holds both; null when they don't belong together.
Block* TryMerge(Block& a, Block& b, BlockArena& arena) {
    if (a.kind == Block::e_paragraph || b.kind == Block::e_paragraph)
        return nullptr;
    if (a.kind == Block::e_run && b.kind == Block::e_line)
        return TryMerge(b, a, arena);
    if (a.kind == Block::e_run) {
        if (Compare(static_cast<TRun&>(a), static_cast<TRun&>(b)) != Closeness::e_near)
            return nullptr;
        TLine* line = arena.AsLine(&a);
        line->InsertRun(b.box.x1 > a.box.x1, static_cast<TRun*>(&b));
        return line;
    }
    TLine& line = static_cast<TLine&>(a);
    if (line.runs.size() >= e_max_neighbours)
        return nullptr;
    TRun* const run = static_cast<TRun*>(&b);
    return AddToLine(line, b.kind == Block::e_run ? std::span(&run, 1) : static_cast<TLine&>(b).runs) ? &line : nullptr;
}

// Paragraphs

bool CanStack(const Block& a, const Block& b) {
    const Block* nearest = &a;
    double spacing = 0;
    if (a.kind == Block::e_paragraph) {
        const TPara& paragraph = static_cast<const TPara&>(a);
        if (GapY(a.box, b.box) <= 0)
            return false;
        nearest = a.box.y1 > b.box.y2 ? paragraph.lines.back() : paragraph.lines.front();
        spacing = std::abs(paragraph.line_spacing);
        if (paragraph.lines.size() > 1 && nearest == paragraph.lines.back() && IsIndented(b, *nearest))
            return false;
    }
    const double overlap = -GapX(nearest->box, b.box);
    const double step = std::abs(nearest->box.y1 - b.box.y1);
    return std::abs(a.size - b.size) <= 0.6 * nearest->size && overlap > 0 && overlap >= 0.85 * b.box.Width() &&
           step <= 4 * nearest->size && step >= 0.5 * nearest->size &&
           (spacing == 0 || (step >= 0.9 * spacing && step <= 1.1 * spacing));
}

/// Where the line ends that is indented below a line, or to which that is indented. What follows there doesn't continue
/// the first: terms alternate with their definitions.
std::unordered_map<const Block*, double> FindIndentedSteps(const Blocks& blocks) {
    constexpr size_t e_most_between = 12;  // lines of other columns
    std::unordered_map<const Block*, double> ends;
    for (size_t i = 0; i < blocks.size(); ++i) {
        const CommonRect& box = blocks[i]->box;
        const double size = blocks[i]->size;
        for (const Block* below : std::span(blocks).subspan(i + 1, std::min(e_most_between, blocks.size() - i - 1))) {
            const double indent = std::abs(below->box.x1 - box.x1);
            if (below->box.y2 < box.y1 - size)
                break;
            if (indent < 0.8 * size || indent > 5 * size)
                continue;
            if (below->box.y2 <= box.y1 + 0.4 * size)
                ends[blocks[i]] = below->box.y1 + 0.4 * size;
            break;  // else it stands beside the line, as in a table
        }
    }
    return ends;
}

/// Or another sign by itself. It belongs to the text beside it, not to a heading above.
bool IsBullet(const Block& block) {
    if (block.kind != Block::e_run || static_cast<const TRun&>(block).glyphs.size() != 1)
        return false;
    const char16_t c = static_cast<const TRun&>(block).glyphs[0].unit;
    return IsPunctuation(c) || c == 0xB7 || (c >= 0x2200 && c < 0x2800) || (c >= 0xE000 && c < 0xF900);
}

Block* TryStack(Block& a, Block& b, BlockArena& arena) {
    if (b.kind == Block::e_paragraph || IsBullet(b) || !CanStack(a, b))
        return nullptr;
    TPara* paragraph = arena.AsParagraph(&a);
    paragraph->AddLine(arena.AsLine(&b));
    return paragraph;
}

}  // namespace

void MergeBlocks(Blocks& blocks, BlockArena& arena, bool removes_repeats, const Common::CancelFlag* cancel) {
    const auto by = [&](auto try_join) {
        return [&arena, try_join](Block*& earlier, Block& later) {
            Block* joined = try_join(*earlier, later, arena);
            return joined && (earlier = joined);
        };
    };
    SortFromTop(blocks);
    if (removes_repeats)
        RemoveRepeats(blocks, cancel);
    while (Sweep(blocks, cancel, GetLineReach, by(TryMerge))) {
    }
    const auto step_ends = FindIndentedSteps(blocks);
    Sweep(
        blocks, cancel,
        [](const Block& block) {
            return Reach{1.5 * block.size, 0};
        },
        by([&](Block& a, Block& b, BlockArena& lines) {
            const auto end = step_ends.find(&a);
            return end != step_ends.end() && b.box.y2 <= end->second ? nullptr : TryStack(a, b, lines);
        }));
    SortFromTop(blocks);
}

}  // namespace vnx::PDF
