#include "PDF/View/Tiles/ViewTileCache.h"

#include <algorithm>

namespace vnx::PDF {

std::vector<uint8_t> TileBufferPool::Take(size_t size) {
    std::vector<uint8_t> pixels;
    if (!m_free.empty()) {
        pixels = std::move(m_free.back());
        m_free.pop_back();
    }
    pixels.resize(size);
    return pixels;
}

void TileBufferPool::Give(std::vector<uint8_t> pixels) {
    if (!pixels.empty())
        m_free.push_back(std::move(pixels));
}

TileGrid* ViewTileCache::Find(int spread) {
    const auto grid = m_grids.find(spread);
    return grid == m_grids.end() ? nullptr : &grid->second;
}

TileGrid& ViewTileCache::Prepare(int spread, const TileGrid::Shape& shape) {
    TileGrid& grid = m_grids.try_emplace(spread, shape).first->second;
    if (grid.GetShape() != shape) {
        Recycle(grid);
        grid = TileGrid(shape);
        m_on_removed(spread, -1);
    }
    return grid;
}

void ViewTileCache::DropAll() {
    for (auto& [spread, grid] : m_grids)
        Recycle(grid);
    m_grids.clear();
    m_on_removed(-1, -1);
}

void ViewTileCache::Free() {
    DropAll();
    m_pool.Free();
}

void ViewTileCache::Recycle(TileGrid& grid) {
    for (auto& [id, tile] : grid.tiles)
        m_pool.Give(std::move(tile.pixels));
}

void ViewTileCache::MarkStale(bool only_hidden) {
    for (auto& [spread, grid] : m_grids)
        for (auto& [id, tile] : grid.tiles)
            if (!only_hidden || GetDistance(spread, grid.GetBox(id)) > Distance())
                tile.is_ready = false;
}

void ViewTileCache::SetView(int spread, const CanvasBox& view) {
    m_view_spread = spread;
    m_view = view;
}

ViewTileCache::Distance ViewTileCache::GetDistance(int spread, const CanvasBox& tile) const {
    if (spread != m_view_spread)  // the next one is a little nearer than the one before
        return {spread > m_view_spread ? spread - m_view_spread : m_view_spread - spread + 0.5, 0};
    if (!tile.Intersection(m_view).IsEmpty())
        return {0, 0};
    const auto gap = [](int64_t from, int64_t to) { return static_cast<double>(std::max<int64_t>(to - from, 0)); };
    const double x = gap(tile.x2, m_view.x1) + gap(m_view.x2, tile.x1);
    const double y = gap(tile.y2, m_view.y1) + gap(m_view.y2, tile.y1);
    return {0, 1 + x * x + y * y};
}

bool ViewTileCache::MakeRoom(int spread, const std::vector<int64_t>& ids, size_t capacity) {
    TileGrid& grid = m_grids.at(spread);
    Distance limit;
    size_t count = 0;
    for (const int64_t id : ids) {
        limit = std::max(limit, GetDistance(spread, grid.GetBox(id)));
        count += !grid.tiles.contains(id);
    }

    struct Candidate {
        Distance distance;
        TileGrid* grid;
        int spread;
        int64_t id;
    };
    std::vector<Candidate> farther;
    for (auto& [other, tiles_of] : m_grids) {
        count += tiles_of.tiles.size();
        for (const auto& [id, tile] : tiles_of.tiles)
            if (const Distance distance = GetDistance(other, tiles_of.GetBox(id)); distance > limit)
                farther.push_back({distance, &tiles_of, other, id});
    }
    const size_t excess = count > capacity ? count - capacity : 0;
    if (excess > farther.size())
        return false;
    std::ranges::partial_sort(farther, farther.begin() + excess, std::greater(), &Candidate::distance);
    farther.resize(excess);
    for (const Candidate& gone : farther) {
        const auto tile = gone.grid->tiles.find(gone.id);
        m_pool.Give(std::move(tile->second.pixels));
        gone.grid->tiles.erase(tile);
        m_on_removed(gone.spread, gone.id);
    }
    std::erase_if(m_grids, [=, this](const auto& entry) {
        return entry.second.tiles.empty() && entry.first != spread && entry.first != m_view_spread;
    });
    return true;
}

std::vector<uint8_t>& ViewTileCache::Allocate(TileInfo& tile, size_t size) {
    if (tile.pixels.size() != size) {
        m_pool.Give(std::move(tile.pixels));
        tile.pixels = m_pool.Take(size);
    }
    return tile.pixels;
}

}  // namespace vnx::PDF
