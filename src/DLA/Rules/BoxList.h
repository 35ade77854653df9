#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Common/Boxes.h"
#include "DLA/BoxGrid.h"

namespace vnx::DLA {

/// A list of boxes that tells who is near a place without looking at all of them. Boxes keep their places; what two are
/// joined to goes to the end.
class BoxList {
public:
    explicit BoxList(std::span<const CommonRect> boxes);

    /// One after the last place, removed ones included.
    uint32_t GetEnd() const { return static_cast<uint32_t>(m_boxes.size()); }
    bool Has(uint32_t place) const { return !m_is_removed[place]; }
    const CommonRect& operator[](uint32_t place) const { return m_boxes[place]; }

    void Append(const CommonRect& box);
    void Remove(uint32_t place);

    /// The places of all boxes that touch the area, ascending.
    std::vector<uint32_t> FindNear(const CommonRect& area) const;

private:
    /// Who covers more cells stands in a list of its own.
    static constexpr size_t e_max_covered_cells = 64;

    static size_t CountCells(const PageCells::Range& range) {
        return static_cast<size_t>(range.column2 - range.column1 + 1) *
               static_cast<size_t>(range.row2 - range.row1 + 1);
    }
    static bool IsLarge(const PageCells::Range& range) { return CountCells(range) > e_max_covered_cells; }
    template <class Visit>
    void VisitCells(const PageCells::Range& range, Visit&& visit) const;

    PageCells m_page;
    std::vector<CommonRect> m_boxes;
    std::vector<char> m_is_removed;
    std::vector<std::vector<uint32_t>> m_cells;
    std::vector<uint32_t> m_large;
};

}  // namespace vnx::DLA
