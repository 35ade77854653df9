#pragma once

#include <vector>

#include "PDF/Render/PDFAGG/Paths/ScanConverter.h"

namespace vnx::PDF {

/// Anti-aliased coverage kept as runs, with an index by rows. Threads may read one side by side.
class ClipMask {
public:
    /// The coverage of `shape`, multiplied by that of `within` where one is given.
    static ClipMask Of(ScanConverter& shape, const ClipMask* within = nullptr);
    /// What `shape` covers and `hole` does not, likewise.
    static ClipMask Difference(ScanConverter& shape, ScanConverter& hole, const ClipMask* within = nullptr);

    /// The smallest box around the covered pixels.
    const PixelBox& GetBounds() const { return m_bounds; }

    /// Calls `visit(const CoverSpan&)` for the covered runs of row y, cut to x1 <= x < x2.
    template <class Visit>
    void ForEachSpan(int y, int x1, int x2, Visit&& visit) const {
        const std::span<const Run> row = GetRow(y);
        auto run = std::partition_point(row.begin(), row.end(), [x1](const Run& r) { return r.x2 <= x1; });
        for (; run != row.end() && run->x1 < x2; ++run) {
            const int from = std::max(x1, run->x1);
            const uint8_t* covers = run->cover ? nullptr : &m_covers[run->first_cover + (from - run->x1)];
            visit(CoverSpan{from, std::min(x2, run->x2) - from, covers, run->cover});
        }
    }

    /// Calls `visit(const CoverSpan&)` for what the mask leaves of `span` in row y, the coverages multiplied.
    template <class Visit>
    void Clip(int y, const CoverSpan& span, Visit&& visit) const {
        ForEachSpan(y, span.x, span.x + span.length, [&](const CoverSpan& open) {
            uint8_t products[e_chunk];
            for (int x = open.x; x < open.x + open.length;) {
                const CoverSpan part = Multiply(span, open, x, products);
                visit(part);
                x += part.length;
            }
        });
    }

    size_t GetMemorySize() const {
        return m_row_starts.size() * sizeof(uint32_t) + m_runs.size() * sizeof(Run) + m_covers.size();
    }

private:
    enum { e_chunk = 256 };

    struct Run {
        int x1, x2;
        uint32_t first_cover;
        uint8_t cover;  ///< 0: one for each pixel, in `m_covers`
    };

    std::span<const Run> GetRow(int y) const {
        if (y < m_bounds.y1 || y >= m_bounds.y2)
            return {};
        return {m_runs.data() + m_row_starts[y - m_bounds.y1], m_runs.data() + m_row_starts[y - m_bounds.y1 + 1]};
    }

    /// The product of two spans from x on, as far as `open` and the room in `products` reach.
    static CoverSpan Multiply(const CoverSpan& span, const CoverSpan& open, int x, uint8_t (&products)[e_chunk]);

    void Add(int y, const CoverSpan& span, const ClipMask* within);
    void Append(int y, const CoverSpan& span);

    PixelBox m_bounds;
    std::vector<uint32_t> m_row_starts;  // for each row of the bounds and one more
    std::vector<Run> m_runs;
    std::vector<uint8_t> m_covers;
};

}  // namespace vnx::PDF
