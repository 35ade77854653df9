/*
 * Sorts the boxes of quadrilaterals into a square grid over their common area, so that overlaps
 * are looked for square by square. The constructor must settle m_side before it lists the boxes,
 * since GetColumn and GetRow depend on it. ForEachPair then walks the sorted list and relies on
 * MeetIn to report a pair from one square only.
 */
#include "PDF/Shading/Patches/QuadGridIndex.h"

#include "Common/Numeric.h"

namespace vnx::PDF::Shd {

namespace {

/// Comparing the boxes of so few with each other takes less time than sorting them into more squares.
constexpr size_t e_items_per_square = 16;
/// Where the quadrilaterals are large against the squares, the grid is made coarser until they fit into this.
constexpr uint64_t e_max_entries_per_item = 16;

// The far edge belongs to the last square: with extent 10 and side 4, offset 5 gives 2, while
// offset 10 gives 4 and is cut to 3.
uint32_t Locate(double offset, double extent, uint32_t side) {
    return extent > 0 ? std::min(Common::SaturateCast<uint32_t>(offset / extent * side), side - 1) : 0;
}

}  // namespace

QuadGridIndex::QuadGridIndex(std::span<const CellQuad> quads) {
    if (quads.empty())
        return;
    m_boxes.reserve(quads.size());
    m_entries.reserve(quads.size());
    m_area = BoundingBox(quads[0]);
    for (const CellQuad& quad : quads)
        m_area.UnionWith(m_boxes.emplace_back(BoundingBox(quad)));

    // 1600 quadrilaterals give sqrt(100) = 10 squares a side. The halving ends at 1 at the latest,
    // where each box has a single entry.
    m_side = std::max(static_cast<uint32_t>(std::sqrt(quads.size() / e_items_per_square)), 1u);
    while (m_side > 1 && CountEntries() > e_max_entries_per_item * quads.size())
        m_side /= 2;

    for (uint32_t item = 0; item < m_boxes.size(); ++item) {
        const CommonRect& box = m_boxes[item];
        for (uint32_t row = GetRow(box.y1), last_row = GetRow(box.y2); row <= last_row; ++row)
            for (uint32_t column = GetColumn(box.x1), last = GetColumn(box.x2); column <= last; ++column)
                m_entries.push_back({row * m_side + column, item});
    }
    // Brings the entries of a square side by side, as ForEachPair needs them, and puts the lower
    // item first in each pair.
    std::ranges::sort(m_entries);
}

uint32_t QuadGridIndex::GetColumn(double x) const { return Locate(x - m_area.x1, m_area.Width(), m_side); }

uint32_t QuadGridIndex::GetRow(double y) const { return Locate(y - m_area.y1, m_area.Height(), m_side); }

uint64_t QuadGridIndex::CountEntries() const {
    uint64_t count = 0;
    for (const CommonRect& box : m_boxes)
        count += uint64_t{GetColumn(box.x2) - GetColumn(box.x1) + 1} * (GetRow(box.y2) - GetRow(box.y1) + 1);
    return count;
}

bool QuadGridIndex::MeetIn(uint32_t square, const CommonRect& a, const CommonRect& b) const {
    // The lower left corner of the shared part lies in one square only, and both boxes are listed
    // there. Boxes that merely touch count as meeting.
    const double left = std::max(a.x1, b.x1), bottom = std::max(a.y1, b.y1);
    return left <= std::min(a.x2, b.x2) && bottom <= std::min(a.y2, b.y2) &&
           GetRow(bottom) * m_side + GetColumn(left) == square;
}

}  // namespace vnx::PDF::Shd
