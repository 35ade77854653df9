/*
 * Shares drawn glyphs between the threads that render one document. A key's hash picks a shelf,
 * and each shelf has its own lock and map, so Find and Add hold up only threads at the same shelf.
 */
#include "PDF/Render/PDFAGG/Text/SharedGlyphBitmaps.h"

#include <bit>

#include "Common/LockBriefly.h"
#include "PDF/Font/Font.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {
namespace {

/// All shelves together: some 4 MB of small text.
constexpr size_t e_max_per_shelf = 256;

}  // namespace

SharedGlyphBitmaps* SharedGlyphBitmaps::Of(const Font& font) {
    const SDF::SDFDoc* doc = font.GetSDFObj()->GetDoc();
    return doc ? &doc->GetImpl().GetAttachment<SharedGlyphBitmaps>() : nullptr;
}

std::shared_ptr<const SharedGlyphBitmaps::Bitmap> SharedGlyphBitmaps::Find(const Key& key) {
    Shelf& shelf = GetShelf(key);
    const auto lock = Common::LockBriefly(shelf.mutex);
    const auto found = shelf.bitmaps.find(key);
    // The caller gets a share in the bitmap, which therefore outlives a clearing of the shelf by
    // another thread.
    return found != shelf.bitmaps.end() ? found->second : nullptr;
}

void SharedGlyphBitmaps::Add(const Key& key, const PixelBox& box, std::span<const uint8_t> covers) {
    // Copied before the lock is taken, to hold it briefly.
    auto bitmap = std::make_shared<const Bitmap>(box, std::vector(covers.begin(), covers.end()));
    Shelf& shelf = GetShelf(key);
    const auto lock = Common::LockBriefly(shelf.mutex);
    if (shelf.bitmaps.size() == e_max_per_shelf)
        shelf.bitmaps.clear();
    // If two threads drew the same glyph, the first bitmap stays.
    shelf.bitmaps.emplace(key, std::move(bitmap));
}

size_t SharedGlyphBitmaps::Hash::operator()(const Key& key) const {
    constexpr uint64_t e_odd_factor = 0x9E3779B97F4A7C15;
    uint64_t hash = key.font;
    for (const float value : key.mtx)
        hash = (hash ^ std::bit_cast<uint32_t>(value)) * e_odd_factor;
    hash = (hash ^ hash >> 32 ^ key.glyph) * e_odd_factor;
    return hash ^ hash >> 32;
}

}  // namespace vnx::PDF
