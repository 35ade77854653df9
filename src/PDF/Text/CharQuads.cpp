#include "PDF/Text/CharQuads.h"

namespace vnx::PDF {

TextQuad CharQuads::operator[](size_t index) const {
    const Row& row = std::ranges::upper_bound(m_rows, index, {}, &Row::first)[-1];
    const Extent width = m_extents[index];
    const TextQuad quad = MapBoxToQuad({width.low, row.height.low, width.high, row.height.high}, row.matrix);
    return row.is_vertical ? TurnedDown(quad) : quad;
}

std::vector<TextQuad> CharQuads::GetRange(size_t first, size_t count) const {
    std::vector<TextQuad> quads(count);
    for (TextQuad& quad : quads)
        quad = (*this)[first++];
    return quads;
}

void CharQuads::Append(const CommonRect& box, const Common::Matrix2D& matrix, bool is_vertical) {
    const Extent height{static_cast<float>(box.y1), static_cast<float>(box.y2)};
    if (m_rows.empty() || m_rows.back().height != height || m_rows.back().matrix != matrix ||
        m_rows.back().is_vertical != is_vertical)
        m_rows.push_back({matrix, height, is_vertical, m_extents.size()});
    m_extents.push_back({static_cast<float>(box.x1), static_cast<float>(box.x2)});
}

void CharQuads::Reserve(size_t char_count, size_t run_count) {
    m_extents.reserve(char_count);
    m_rows.reserve(run_count);
}

void CharQuads::Clear() {
    m_extents.clear();
    m_rows.clear();
}

}  // namespace vnx::PDF
