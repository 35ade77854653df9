#include "DLA/Graph.h"

#include <limits>

#include "DLA/BoxGrid.h"
#include "DLA/StepBudget.h"

namespace vnx::DLA {
namespace {

class NeighbourSearch {
public:
    explicit NeighbourSearch(std::span<const CommonRect> boxes)
        : m_boxes(boxes), m_grid(boxes), m_seen_by(boxes.size(), e_nobody) {}

    /// Good until the next call.
    const NearestBoxes& Find(uint32_t self);

private:
    static constexpr uint32_t e_nobody = std::numeric_limits<uint32_t>::max();
    /// Boxes whose distance differs by less are equally near.
    static constexpr double e_tolerance = 0.0001;
    static constexpr size_t e_max_count = 10;

    struct Nearest {
        double distance = std::numeric_limits<double>::infinity();
        std::vector<std::pair<double, uint32_t>> found;
    };

    void LookAt(uint32_t self, const BoxGrid::Range& cells);
    void Judge(uint32_t self, uint32_t other);
    static void TakeNearest(const Nearest& side, std::vector<uint32_t>& places);

    std::span<const CommonRect> m_boxes;
    BoxGrid m_grid;
    std::vector<uint32_t> m_seen_by;
    std::array<Nearest, 4> m_sides;
    NearestBoxes m_nearest;
};

void NeighbourSearch::Judge(uint32_t self, uint32_t other) {
    const CommonRect &box = m_boxes[self], &candidate = m_boxes[other];
    const double gap_x = GapX(box, candidate), gap_y = GapY(box, candidate);
    Side side;
    if (gap_y <= 0 && (gap_x > 0 || gap_y < gap_x)) {
        if (box.x1 > candidate.x1)
            side = e_left;
        else if (candidate.x2 > box.x2)
            side = e_right;
        else
            return;
    } else if (gap_x <= 0 && (gap_y > 0 || gap_x < gap_y)) {
        if (box.y1 > candidate.y1)
            side = e_below;
        else if (candidate.y2 > box.y2)
            side = e_above;
        else
            return;
    } else {
        return;
    }
    Nearest& nearest = m_sides[side];
    const double distance = RectDistance(box, candidate);
    if (distance > nearest.distance + e_tolerance)
        return;
    nearest.distance = std::min(nearest.distance, distance);
    nearest.found.emplace_back(distance, other);
}

void NeighbourSearch::LookAt(uint32_t self, const BoxGrid::Range& cells) {
    for (int row = cells.row1; row <= cells.row2; ++row)
        for (int column = cells.column1; column <= cells.column2; ++column) {
            const std::vector<uint32_t>& cell = m_grid.GetCell(row, column);
            StepBudget::Spend(cell.size());
            for (const uint32_t other : cell)
                if (std::exchange(m_seen_by[other], self) != self && other != self)
                    Judge(self, other);
        }
}

void NeighbourSearch::TakeNearest(const Nearest& side, std::vector<uint32_t>& places) {
    places.clear();
    for (const auto& [distance, place] : side.found)
        if (distance <= side.distance + e_tolerance)
            places.push_back(place);
    std::ranges::sort(places);
    places.resize(std::min(places.size(), e_max_count));
}

const NearestBoxes& NeighbourSearch::Find(uint32_t self) {
    for (Nearest& side : m_sides) {
        side.distance = std::numeric_limits<double>::infinity();
        side.found.clear();
    }
    const BoxGrid::Range own = m_grid.GetRange(m_boxes[self]);
    LookAt(self, own);
    // Then away from the box, side by side, until all that can follow is farther than what is found. The first strip
    // outside may begin at the box's edge.
    const double width = m_grid.GetColumnWidth(), height = m_grid.GetRowHeight();
    const auto is_worth_it = [&](Side side, int steps, double step) {
        return (steps - 1) * step <= m_sides[side].distance + e_tolerance;
    };
    for (int i = 1; own.column1 - i >= 0 && is_worth_it(e_left, i, width); ++i)
        LookAt(self, {own.column1 - i, own.row1, own.column1 - i, own.row2});
    for (int i = 1; own.column2 + i < m_grid.GetColumnCount() && is_worth_it(e_right, i, width); ++i)
        LookAt(self, {own.column2 + i, own.row1, own.column2 + i, own.row2});
    for (int i = 1; own.row1 - i >= 0 && is_worth_it(e_below, i, height); ++i)
        LookAt(self, {own.column1, own.row1 - i, own.column2, own.row1 - i});
    for (int i = 1; own.row2 + i < m_grid.GetRowCount() && is_worth_it(e_above, i, height); ++i)
        LookAt(self, {own.column1, own.row2 + i, own.column2, own.row2 + i});

    for (size_t side = 0; side < m_nearest.size(); ++side)
        TakeNearest(m_sides[side], m_nearest[side]);
    return m_nearest;
}

}  // namespace

void FindNeighbours(std::span<const CommonRect> boxes,
                    const std::function<void(uint32_t place, const NearestBoxes& nearest)>& tell) {
    NeighbourSearch search(boxes);
    for (uint32_t i = 0; i < boxes.size(); ++i)
        tell(i, search.Find(i));
}

}  // namespace vnx::DLA
