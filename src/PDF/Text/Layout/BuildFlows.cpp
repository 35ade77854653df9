#include "PDF/Text/Layout/BuildFlows.h"

#include <emmintrin.h>

#include <algorithm>
#include <bit>
#include <cmath>

namespace vnx::PDF {
namespace {

constexpr double e_far = 1e200;

/// The blocks that are in no flow yet. Searches are for those that reach down to some height, and on a map most blocks
/// before these don't: a tree of the lowest edges passes over them.
class UnplacedBlocks {
public:
    explicit UnplacedBlocks(std::span<Block* const> blocks)
        : m_count(blocks.size()), m_leaves(std::bit_ceil(m_count + 1)), m_lowest(2 * m_leaves, HUGE_VAL) {
        for (size_t i = 0; i < m_count; ++i)
            m_lowest[m_leaves + i] = blocks[i]->box.y1;
        for (size_t node = m_leaves - 1; node > 0; --node)
            Update(node);
    }

    /// The first from `index` on whose lower edge is not above `y`; the number of blocks when there is none.
    size_t Find(size_t index, double y = e_far) const {
        size_t node = m_leaves + index;
        while (m_lowest[node] > y) {
            node = (node >> std::countr_one(node)) + 1;  // the next subtree to the right
            if (node == 1)
                return m_count;
        }
        while (node < m_leaves)
            node = 2 * node + (m_lowest[2 * node] > y);
        return node - m_leaves;
    }

    /// One bit for each of the next few blocks that `Find` would stop at; `index` goes on behind them. Testing them
    /// without branches is much faster than asking the tree for each.
    uint32_t FindAmongNext(size_t& index, double y) const {
        const size_t count = std::min<size_t>(32, m_count - index);
        const double* lowest = &m_lowest[m_leaves + index];
        uint32_t found = 0;
        for (size_t i = 0; i < count; i += 2)  // there is a spare leaf behind the last block
            found |= uint32_t(_mm_movemask_pd(_mm_cmple_pd(_mm_loadu_pd(lowest + i), _mm_set1_pd(y)))) << i;
        index += count;
        return found;
    }

    void Remove(size_t index) {
        m_lowest[m_leaves + index] = HUGE_VAL;
        for (size_t node = (m_leaves + index) / 2; node > 0; node /= 2)
            Update(node);
    }

private:
    void Update(size_t node) { m_lowest[node] = std::min(m_lowest[2 * node], m_lowest[2 * node + 1]); }

    size_t m_count;
    size_t m_leaves;
    std::vector<double> m_lowest;
};

class FlowBuilder {
public:
    explicit FlowBuilder(std::span<Block* const> blocks) : m_unplaced(blocks), m_end(blocks.size()) {
        m_blocks.reserve(m_end);
        for (Block* block : blocks)
            m_blocks.push_back({block->box, block->size, block});
    }

    bool IsDone() const { return m_unplaced.Find(0) == m_end; }

    TextBlockList TakeFlow(const Common::CancelFlag* cancel) {
        TextBlockList flow;
        std::vector<Step> path = {Take(FindStart(), flow)};
        while (!path.empty() && !Common::IsCancelled(cancel)) {
            const size_t below = FindBelow(path.back());
            if (below == m_end)
                path.pop_back();
            else
                path.push_back(Take(FindLeftmost(below), flow));
        }
        return flow;
    }

    TextBlockList GetRest() const {
        TextBlockList flow;
        for (size_t i = m_unplaced.Find(0); i != m_end; i = m_unplaced.Find(i + 1))
            flow.blocks.push_back(m_blocks[i].block);
        return flow;
    }

private:
    struct Entry {
        CommonRect box;
        double size;
        Block* block;
    };

    /// A block of the flow, with the corridor between its neighbours in which the flow goes on.
    struct Step {
        const Entry* entry;
        double left, right;
    };

    /// Calls `visit(index)`, while it answers true, for the unplaced blocks from `first` on that reach down to `y`.
    template <class Visit>
    void Scan(size_t first, double y, Visit visit) const {
        size_t count = 0;
        for (size_t i = m_unplaced.Find(first, y); i != m_end; i = m_unplaced.Find(i, y)) {
            const size_t start = i;
            for (uint32_t found = m_unplaced.FindAmongNext(i, y); found != 0; found &= found - 1)
                if (count++ == e_max_neighbours || !visit(start + std::countr_zero(found)))
                    return;
        }
    }

    /// Of a block and those that follow it at its height.
    size_t FindLeftmost(size_t index) const {
        Scan(index + 1, e_far, [&](size_t i) {
            const CommonRect &best = m_blocks[index].box, &other = m_blocks[i].box;
            // Centred lines that are tightly set may touch.
            if (-GapY(best, other) < 0.3 * std::min(best.Height(), other.Height()))
                return false;
            const double tolerance = 0.3 * std::min(m_blocks[index].size, m_blocks[i].size);
            if (other.x2 <= best.x1 || (best.x1 - other.x1 > tolerance && std::abs(other.x2 - best.x2) > tolerance))
                index = i;
            return true;
        });
        return index;
    }

    /// The uppermost block, unless that begins the right one of two columns.
    size_t FindStart() const {
        const size_t top = FindLeftmost(m_unplaced.Find(0));
        const CommonRect& box = m_blocks[top].box;
        const double size = m_blocks[top].size;
        size_t left = m_end, below = m_end;
        Scan(top + 1, e_far, [&](size_t i) {
            const CommonRect& other = m_blocks[i].box;
            const double step = box.y1 - other.y2;
            if (other.Width() > 10 * size && other.Height() > 2 * size) {
                if (left == m_end && other.x2 <= box.x1)
                    left = i;
                else if (below == m_end && GapX(other, box) < 0 && step < 1.5 * size)
                    below = i;
            }
            return step <= 6 * size;
        });
        const bool are_columns = left != m_end && below != m_end && GapX(m_blocks[left].box, m_blocks[below].box) > 0 &&
                                 GapY(m_blocks[left].box, m_blocks[below].box) < 0;
        return are_columns ? left : top;
    }

    Step Take(size_t index, TextBlockList& flow) {
        const Entry& entry = m_blocks[index];
        const CommonRect& box = entry.box;
        // A line far to the right of a flow's start, such as a page number, doesn't bound it.
        const double horizon = flow.blocks.empty() ? box.x2 + 5 * entry.size : e_far;
        m_unplaced.Remove(index);
        flow.blocks.push_back(entry.block);

        Step step{&entry, -e_far, e_far};
        Scan(0, box.y2, [&](size_t i) {
            const CommonRect& other = m_blocks[i].box;
            if (other.y2 < box.y1)
                return false;
            if (other.x1 < box.x1)
                step.left = std::max(step.left, std::min(other.x2, box.x1));
            if (other.x2 > box.x2 && (other.x1 <= horizon || other.Height() > 2 * entry.size))
                step.right = std::min(step.right, std::max(other.x1, box.x2));
            return true;
        });
        return step;
    }

    size_t FindBelow(const Step& step) const {
        const CommonRect& box = step.entry->box;
        size_t found = m_end;
        Scan(0, box.y2, [&](size_t i) {
            const CommonRect& other = m_blocks[i].box;
            if (box.y1 - other.y2 > 4 * step.entry->size)
                return false;
            if (other.y1 < box.y2 && other.x1 >= step.left && other.x2 <= step.right)
                found = i;
            return found == m_end;
        });
        return found;
    }

    std::vector<Entry> m_blocks;
    UnplacedBlocks m_unplaced;
    size_t m_end;
};

}  // namespace

void BuildFlows(std::span<Block* const> blocks, std::vector<TextBlockList>& flows, const Common::CancelFlag* cancel) {
    FlowBuilder builder(blocks);
    while (!builder.IsDone() && !Common::IsCancelled(cancel))
        flows.push_back(builder.TakeFlow(cancel));
    if (!builder.IsDone())
        flows.push_back(builder.GetRest());
}

}  // namespace vnx::PDF
