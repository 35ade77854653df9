#include "PDF/View/Tiles/TileGrid.h"

namespace vnx::PDF {

CanvasBox TileGrid::GetBox(int64_t id) const {
    const int64_t x = id % GetColumnCount() * m_shape.tile_size, y = id / GetColumnCount() * m_shape.tile_size;
    return CanvasBox{x, y, x + m_shape.tile_size, y + m_shape.tile_size}.Intersection(
        {0, 0, m_shape.width, m_shape.height});
}

std::vector<int64_t> TileGrid::GetTilesIn(const CanvasBox& box) const {
    std::vector<int64_t> ids;
    const CanvasBox part = box.Intersection({0, 0, m_shape.width, m_shape.height});
    if (part.IsEmpty())
        return ids;
    const int64_t size = m_shape.tile_size;
    for (int64_t row = part.y1 / size; row <= (part.y2 - 1) / size; ++row)
        for (int64_t column = part.x1 / size; column <= (part.x2 - 1) / size; ++column)
            ids.push_back(row * GetColumnCount() + column);
    return ids;
}

std::vector<int64_t> TileGrid::GetMissing(const CanvasBox& box) const {
    std::vector<int64_t> ids = GetTilesIn(box);
    std::erase_if(ids, [this](int64_t id) { return IsReady(id); });
    return ids;
}

CanvasBox TileGrid::GetReadyPart(const CanvasBox& box) const {
    CanvasBox bounds;
    double area = 0;
    for (const int64_t id : GetTilesIn(box)) {
        if (!IsReady(id))
            continue;
        bounds = bounds.Union(GetBox(id));
        area += GetBox(id).Area();
    }
    return bounds.Area() == area ? bounds : CanvasBox();
}

bool TileGrid::IsReady(int64_t id) const {
    const auto tile = tiles.find(id);
    return tile != tiles.end() && tile->second.is_ready;
}

}  // namespace vnx::PDF
