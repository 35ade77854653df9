#include "PDF/Render/PDFAGG/Shadings/MeshLayer.h"

#include <algorithm>
#include <cstring>

namespace vnx::PDF {

MeshLayer::MeshLayer(const PixelBox& box, size_t pixel_size)
    : m_box(box),
      m_pixel_size(pixel_size),
      m_covers(box.Area()),
      m_colors(std::make_unique_for_overwrite<uint8_t[]>(box.Area() * pixel_size + sizeof(SpanColor))),
      m_scratch(box.Width() * pixel_size + sizeof(SpanColor)) {}

void MeshLayer::Fill(const SpanColor& color) {
    for (size_t i = 0; i < m_covers.size(); ++i)
        PaintEdge(i, color.data(), 255);
}

void MeshLayer::Paint(int y, CoverSpan span, SpanGenerator& generator) {
    const int from = std::max(span.x, m_box.x1), length = std::min(span.x + span.length, m_box.x2) - from;
    if (length <= 0 || y < m_box.y1 || y >= m_box.y2)
        return;

    const size_t index = m_box.IndexOf(from, y);
    if (!span.covers && span.cover == 255) {
        generator.Generate(&m_colors[index * m_pixel_size], from, y, length);
        std::fill_n(&m_covers[index], length, 255);
        return;
    }
    const uint8_t* colors = generator.Generate(m_scratch.data(), from, y, length);
    for (int i = 0; i < length; ++i)
        PaintEdge(index + i, colors + i * m_pixel_size, span.covers ? span.covers[from - span.x + i] : span.cover);
}

inline void MeshLayer::PaintEdge(size_t index, const uint8_t* color, int cover) {
    const size_t size = m_pixel_size;
    uint8_t* const pixel = &m_colors[index * size];
    const int below = m_covers[index], total = UnionAlpha(below, cover);
    m_covers[index] = total;
    if (cover == total) {
        if (size == 4)
            std::memcpy(pixel, color, 4);
        else
            std::memcpy(pixel, color, size);
        return;
    }
    const int share = total == 255 ? cover : cover * 255 / total;
    for (size_t i = 0; i < size; ++i)
        pixel[i] = Div255(color[i] * share + pixel[i] * (255 - share));
}

void MeshLayer::PaintOnto(Surface& surface) const {
    surface.NotePainted(m_box);
    for (int y = m_box.y1; y < m_box.y2 && !surface.GetContext().IsAborted(); ++y) {
        const uint8_t *const row = &m_covers[m_box.IndexOf(m_box.x1, y)], *const row_end = row + m_box.Width();
        for (const uint8_t *run = row, *run_end; run != row_end; run = run_end) {
            run_end = std::find_if(run, row_end, [cover = *run](uint8_t other) { return other != cover; });
            if (*run != 0)
                surface.PaintRow(y, {m_box.x1 + int(run - row), int(run_end - run), nullptr, *run},
                                 &m_colors[(run - m_covers.data()) * m_pixel_size]);
        }
    }
}

}  // namespace vnx::PDF
