#include "PDF/Render/PDFAGG/Painters/TileCache.h"

namespace vnx::PDF {
namespace {

constexpr size_t e_max_tiles = 64;
constexpr size_t e_max_pixels = 4 << 20;

}  // namespace

std::shared_ptr<const PixelStore> TileCache::Find(const Key& key) {
    const auto entry = std::ranges::find(m_entries, key, &Entry::key);
    if (entry == m_entries.end())
        return nullptr;
    m_entries.splice(m_entries.begin(), m_entries, entry);
    return entry->tile;
}

std::shared_ptr<const PixelStore> TileCache::Add(const Key& key, PixelStore tile) {
    m_pixel_count += tile.View().box.Area();
    while (!m_entries.empty() && (m_entries.size() >= e_max_tiles || m_pixel_count > e_max_pixels)) {
        m_pixel_count -= m_entries.back().tile->View().box.Area();
        m_entries.pop_back();
    }
    m_entries.push_front({key, std::make_shared<const PixelStore>(std::move(tile))});
    return m_entries.front().tile;
}

}  // namespace vnx::PDF
