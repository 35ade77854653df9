#pragma once

#include <algorithm>
#include <cstring>
#include <vector>

#include "Common/AlignedBuffer.h"
#include "PDF/Render/PDFAGG/Shadings/GouraudSpanGenerator.h"

namespace vnx::PDF {

/// Collects the triangles of a shading, so that they reach the surface as one object. Their edges overlap; painted one
/// by one, they would show as a net wherever the paint is translucent or has a blend mode.
class MeshLayer {
public:
    /// Has room for so many pixels, and no box yet.
    MeshLayer(size_t max_area, size_t pixel_size);

    /// Empties the layer and moves it to a box for which it has room.
    void Reset(const PixelBox& box);
    const PixelBox& GetBox() const { return m_box; }

    /// Paints all that nothing has covered.
    void FillBare(const SpanColor& color);

    // The pixels of these must lie in the box.
    bool IsCovered(int x, int y) const { return m_covers[m_box.IndexOf(x, y)] == 255; }
    /// The first pixel of a run that has no coverage, or its end.
    int FindBare(int x, int end, int y) const {
        const uint8_t* const cover = m_covers.data() + m_box.IndexOf(x, y);
        const void* const found = std::memchr(cover, 0, end - x);
        return found ? x + static_cast<int>(static_cast<const uint8_t*>(found) - cover) : end;
    }
    /// The first pixel of a run that has some, or its end.
    int FindCovered(int x, int end, int y) const {
        const uint8_t* const cover = m_covers.data() + m_box.IndexOf(x, y);
        return x + static_cast<int>(std::find_if(cover, cover + end - x, [](int c) { return c != 0; }) - cover);
    }
    /// False also for a box that only has a bare pixel near it.
    bool IsCovered(const PixelBox& box) const;
    /// Paints a run that has no coverage yet.
    void PaintRun(int x, int y, int length, GouraudSpanGenerator& generator) {
        CountPainted(x - m_box.x1, y - m_box.y1, length);
        const size_t index = m_box.IndexOf(x, y);
        generator.Generate(m_colors.GetData() + index * m_pixel_size, x, y, length);
        std::memset(&m_covers[index], 255, length);
    }
    /// Paints a part of a pixel.
    void PaintPixel(int x, int y, int cover, GouraudSpanGenerator& generator);

    void PaintOnto(Surface& surface) const;

private:
    /// Most triangles of a folded patch lie under others: a look at the squares around them tells.
    static constexpr int e_square = 16;

    void CountPainted(int column, int row, int length) {
        uint16_t* const squares = &m_bare_counts[size_t(row / e_square) * m_square_columns];
        for (const int end = column + length; column < end;) {
            const int next = std::min(end, (column / e_square + 1) * e_square);
            squares[column / e_square] -= next - column;
            column = next;
        }
    }

    PixelBox m_box;
    size_t m_pixel_size;
    std::vector<uint8_t> m_covers;
    std::vector<uint16_t> m_bare_counts;  // of each square; only runs count
    int m_square_columns = 0;
    Common::AlignedBuffer m_colors;  // set only where there is coverage
};

}  // namespace vnx::PDF
