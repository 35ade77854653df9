#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "PDF/Shading/Patches/ShadingPatch.h"

namespace vnx::PDF::Shd {

/// Finds the quadrilaterals that may overlap without comparing all pairs: a grid over the plane lists those whose
/// boxes reach into each square. The more there are, the finer it is.
class QuadGridIndex {
public:
    explicit QuadGridIndex(std::span<const CellQuad> quads);

    /// Calls `visit(i, j)` once for each pair whose boxes meet. Each pair that is looked at costs one of `work_left`;
    /// when that is used up, the remaining pairs are left out.
    template <class Visit>
    void ForEachPair(int64_t& work_left, Visit visit) const {
        for (auto first = m_entries.begin(); first != m_entries.end() && work_left > 0; ++first) {
            for (auto second = first + 1; second != m_entries.end() && second->square == first->square; ++second) {
                --work_left;
                if (MeetIn(first->square, m_boxes[first->item], m_boxes[second->item]))
                    visit(first->item, second->item);
            }
        }
    }

private:
    struct Entry {
        uint32_t square, item;
        auto operator<=>(const Entry&) const = default;
    };

    uint32_t GetColumn(double x) const;
    uint32_t GetRow(double y) const;
    uint64_t CountEntries() const;
    /// Whether the boxes meet, and this is the first of the squares that they share.
    bool MeetIn(uint32_t square, const CommonRect& a, const CommonRect& b) const;

    std::vector<CommonRect> m_boxes;
    CommonRect m_area;
    uint32_t m_side = 1;
    std::vector<Entry> m_entries;  // sorted
};

}  // namespace vnx::PDF::Shd
