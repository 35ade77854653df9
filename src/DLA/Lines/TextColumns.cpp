#include "DLA/Lines/TextColumns.h"

#include <algorithm>

#include "DLA/Geometry.h"
#include "DLA/TextKinds.h"

namespace vnx::DLA {
namespace {

using ColumnLines = std::vector<const TextSegment*>;

constexpr size_t e_min_lines = 8;

/// The end of one column and the start of the next, grown as far as a gap stays between them.
class ColumnPair {
public:
    /// `next` is the number of the first line behind the jump.
    ColumnPair(const ColumnLines& lines, size_t next)
        : m_lines(lines),
          m_begin(next - 1),
          m_middle(next),
          m_end(next + 1),
          m_box(lines[next - 1]->m_bbox),
          m_next_box(lines[next]->m_bbox) {
        while (Grow())
            ;
    }

    const CommonRect& GetBox() const { return m_box; }
    const CommonRect& GetNextBox() const { return m_next_box; }

    bool AreColumns() const {
        const double shared = VerticalOverlap(m_box, m_next_box);
        return m_middle - m_begin >= e_min_lines && m_end - m_middle >= e_min_lines &&
               shared > 0.5 * std::min(m_box.Height(), m_next_box.Height()) && HoldsText(m_begin, m_middle) &&
               HoldsText(m_middle, m_end);
    }

private:
    bool Grow() {
        const size_t begin = m_begin, end = m_end;
        if (m_begin > 0 && m_lines[m_begin - 1]->m_bbox.y2 >= m_lines[m_begin]->m_bbox.y1) {
            const CommonRect box = UniteBoxes(m_box, m_lines[m_begin - 1]->m_bbox);
            if (GapX(box, m_next_box) > 0) {
                m_box = box;
                --m_begin;
            }
        }
        if (m_end < m_lines.size() && m_lines[m_end]->m_bbox.y1 <= m_lines[m_end - 1]->m_bbox.y2) {
            const CommonRect box = UniteBoxes(m_next_box, m_lines[m_end]->m_bbox);
            if (GapX(m_box, box) > 0) {
                m_next_box = box;
                ++m_end;
            }
        }
        return begin != m_begin || end != m_end;
    }

    /// Columns of numbers belong to a table, however it is written. An index has one beside each word at most.
    bool HoldsText(size_t begin, size_t end) const {
        const auto numbers = std::count_if(m_lines.begin() + static_cast<ptrdiff_t>(begin),
                                           m_lines.begin() + static_cast<ptrdiff_t>(end),
                                           [](const TextSegment* line) { return IsNumericText(*line, false); });
        return 4 * static_cast<size_t>(numbers) < 3 * (end - begin);
    }

    const ColumnLines& m_lines;
    size_t m_begin;
    const size_t m_middle;
    size_t m_end;
    CommonRect m_box, m_next_box;
};

}  // namespace

TextColumns::TextColumns(const Grouping<TextSegment>& text_lines, const Grouping<PathGroup>& table_grids) {
    for (const PathGroup& grid : table_grids)
        m_grids.push_back(grid.m_bbox);
    ColumnLines lines;
    for (const TextSegment& line : text_lines)
        lines.push_back(&line);
    std::ranges::sort(lines, {}, &TextSegment::m_id);
    for (size_t next = e_min_lines; next + e_min_lines <= lines.size(); ++next) {
        const CommonRect &box = lines[next]->m_bbox, &previous = lines[next - 1]->m_bbox;
        if (box.y1 <= previous.y2 || (&GetFrame(box) != &box && &GetFrame(box) == &GetFrame(previous)))
            continue;
        const ColumnPair pair(lines, next);
        if (!pair.AreColumns())
            continue;
        // The second of three columns belongs to two pairs.
        if (!m_boxes.empty() && IsMostlyInside(pair.GetBox(), m_boxes.back()))
            m_boxes.back() = UniteBoxes(m_boxes.back(), pair.GetBox());
        else
            m_boxes.push_back(pair.GetBox());
        m_boxes.push_back(pair.GetNextBox());
    }
}

const CommonRect& TextColumns::GetFrame(const CommonRect& box) const {
    const auto grid =
        std::ranges::find_if(m_grids, [&](const CommonRect& frame) { return IsMostlyInside(box, frame); });
    return grid == m_grids.end() ? box : *grid;
}

size_t TextColumns::Find(const CommonRect& box) const {
    if (m_boxes.empty())
        return 0;
    const CommonRect& frame = GetFrame(box);
    const auto found =
        std::ranges::find_if(m_boxes, [&](const CommonRect& column) { return IsMostlyInside(frame, column); });
    return static_cast<size_t>(found - m_boxes.begin());
}

}  // namespace vnx::DLA
