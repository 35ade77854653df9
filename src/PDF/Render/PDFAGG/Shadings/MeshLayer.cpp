/*
 * Collects the pixels of a mesh in a buffer of colours and one of covers, so overlapping pieces
 * are merged before they reach the surface. Reset starts a box, PaintPixel blends single pixels
 * in, FillBare fills what is left, and PaintOnto sends the result out in runs. Colours are not
 * weighted by their cover.
 */
#include "PDF/Render/PDFAGG/Shadings/MeshLayer.h"

#include <algorithm>

#include "PDF/Render/PDFAGG/Shadings/ShadingColors.h"

namespace vnx::PDF {

MeshLayer::MeshLayer(size_t max_area, size_t pixel_size)
    : m_pixel_size(pixel_size), m_colors(max_area * pixel_size + sizeof(SpanColor)) {}

// Old colours stay in place, since a cover of 0 marks them as unset. The box may not exceed the
// max_area of the constructor.
void MeshLayer::Reset(const PixelBox& box) {
    m_covers.assign(box.Area(), 0);
    m_box = box;
    m_square_columns = (box.Width() + e_square - 1) / e_square;
    m_bare_counts.clear();
    for (int y = 0; y < box.Height(); y += e_square)
        for (int x = 0; x < box.Width(); x += e_square)
            m_bare_counts.push_back(std::min(e_square, box.Width() - x) * std::min(e_square, box.Height() - y));
}

// Looks at whole squares, so a bare pixel outside the box but in a square that it touches also
// gives false.
bool MeshLayer::IsCovered(const PixelBox& box) const {
    const int last_column = (box.x2 - 1 - m_box.x1) / e_square, last_row = (box.y2 - 1 - m_box.y1) / e_square;
    for (int row = (box.y1 - m_box.y1) / e_square; row <= last_row; ++row)
        for (int column = (box.x1 - m_box.x1) / e_square; column <= last_column; ++column)
            if (m_bare_counts[row * m_square_columns + column] != 0)
                return false;
    return true;
}

void MeshLayer::FillBare(const SpanColor& color) {
    for (size_t i = 0; i < m_covers.size(); ++i)
        if (m_covers[i] == 0)
            std::memcpy(m_colors.GetData() + i * m_pixel_size, color.data(), m_pixel_size);
    std::ranges::fill(m_covers, 255);
}

void MeshLayer::PaintPixel(int x, int y, int cover, GouraudSpanGenerator& generator) {
    const size_t index = m_box.IndexOf(x, y);
    uint8_t* const pixel = m_colors.GetData() + index * m_pixel_size;
    const int total = m_covers[index] = UnionAlpha(m_covers[index], cover);
    // Equal when nothing was there before or the new cover is 255. Two zeros end here too, which
    // keeps the division below from dividing by 0.
    if (cover == total) {
        generator.Generate(pixel, x, y, 1);
        return;
    }
    SpanColor color;
    generator.Generate(color.data(), x, y, 1);
    // A cover of 128 over 128 makes 192, and the new colour's share is 128 * 255 / 192 = 170, two
    // thirds.
    const int share = cover * 255 / total;
    for (size_t i = 0; i < m_pixel_size; ++i)
        pixel[i] = Div255(color[i] * share + pixel[i] * (255 - share));
}

void MeshLayer::PaintOnto(Surface& surface) const {
    surface.NotePainted(m_box);
    for (int y = m_box.y1; y < m_box.y2 && !surface.GetContext().IsCancelled(); ++y) {
        const uint8_t *const row = &m_covers[m_box.IndexOf(m_box.x1, y)], *const row_end = row + m_box.Width();
        for (const uint8_t *run = row, *run_end; run != row_end; run = run_end) {
            // Covers of 0 0 255 255 128 make three runs; the first is skipped and the others are
            // painted with one cover each.
            run_end = std::find_if(run, row_end, [cover = *run](uint8_t other) { return other != cover; });
            if (*run != 0)
                surface.PaintRow(y, {m_box.x1 + int(run - row), int(run_end - run), nullptr, *run},
                                 m_colors.GetData() + (run - m_covers.data()) * m_pixel_size);
        }
    }
}

}  // namespace vnx::PDF
