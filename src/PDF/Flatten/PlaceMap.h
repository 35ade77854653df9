#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "Common/CommonRect.h"
#include "Common/Numeric.h"

namespace vnx::PDF::Flatten {

/// Tells in no time whether a box comes near any of those that were marked on a page. First mark all, then `Finish`.
class PlaceMap {
public:
    /// A box, rounded out to cells.
    struct Place {
        uint8_t x1, y1, x2, y2;
    };

    explicit PlaceMap(const CommonRect& page) : m_page(page), m_counts((e_side + 1) * (e_side + 1)) {}

    Place Find(const CommonRect& box) const {
        const auto cell = [](double position, double start, double size) {
            return static_cast<uint8_t>(
                std::clamp(Common::SaturateCast<int>((position - start) / size * e_side), 0, e_side - 1));
        };
        return {cell(box.x1, m_page.x1, m_page.Width()), cell(box.y1, m_page.y1, m_page.Height()),
                cell(box.x2, m_page.x1, m_page.Width()), cell(box.y2, m_page.y1, m_page.Height())};
    }

    void Mark(const Place& place) {
        for (int y = place.y1; y <= place.y2; ++y)
            for (int x = place.x1; x <= place.x2; ++x)
                At(x + 1, y + 1) = 1;
    }

    /// From now on each count is that of all cells before it.
    void Finish() {
        for (int y = 1; y <= e_side; ++y)
            for (int x = 1; x <= e_side; ++x)
                At(x, y) += At(x - 1, y) + At(x, y - 1) - At(x - 1, y - 1);
    }

    bool IsNearMark(const Place& p) const {
        return At(p.x2 + 1, p.y2 + 1) + At(p.x1, p.y1) != At(p.x1, p.y2 + 1) + At(p.x2 + 1, p.y1);
    }

private:
    static constexpr int e_side = 256;

    uint32_t& At(int x, int y) { return m_counts[y * (e_side + 1) + x]; }
    uint32_t At(int x, int y) const { return m_counts[y * (e_side + 1) + x]; }

    CommonRect m_page;
    std::vector<uint32_t> m_counts;
};

}  // namespace vnx::PDF::Flatten
