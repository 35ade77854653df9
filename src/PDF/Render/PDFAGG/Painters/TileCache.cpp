/*
 * Keeps finished tiles in a list ordered by last use: a hit moves to the front, and room is made
 * from the back. Tiles are shared, so one that is dropped here lives on while a caller still holds
 * it.
 */
#include "PDF/Render/PDFAGG/Painters/TileCache.h"

namespace vnx::PDF {
namespace {

constexpr size_t e_max_tiles = 64;

}  // namespace

std::shared_ptr<const PixelStore> TileCache::Find(const Key& key) {
    const auto entry = std::ranges::find(m_entries, key, &Entry::key);
    if (entry == m_entries.end())
        return nullptr;
    m_entries.splice(m_entries.begin(), m_entries, entry);
    return entry->tile;
}

std::shared_ptr<const PixelStore> TileCache::Add(const Key& key, PixelStore tile) {
    const auto added = std::make_shared<const PixelStore>(std::move(tile));
    const size_t pixels = added->View().box.Area();
    if (pixels > e_max_pixels)
        return added;
    // The old tile goes before room is made, so that its pixels don't push out others that could
    // stay.
    if (const auto previous = std::ranges::find(m_entries, key, &Entry::key); previous != m_entries.end())
        Remove(previous);
    while (!m_entries.empty() && (m_entries.size() >= e_max_tiles || m_pixel_count + pixels > e_max_pixels))
        Remove(std::prev(m_entries.end()));
    m_entries.push_front({key, added});
    m_pixel_count += pixels;
    return added;
}

void TileCache::Remove(std::list<Entry>::iterator entry) {
    m_pixel_count -= entry->tile->View().box.Area();
    m_entries.erase(entry);
}

}  // namespace vnx::PDF
