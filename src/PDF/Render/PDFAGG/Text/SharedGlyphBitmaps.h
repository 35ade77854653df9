#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <unordered_map>
#include <vector>

#include "PDF/Geometry/PixelBox.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {

class Font;

/// The glyphs of a document's fonts as they were drawn lately, at their sizes. Each thread draws with a
/// `GlyphBitmapCache` of its own, which takes from here what another thread has drawn already.
class SharedGlyphBitmaps : public SDF::DocAttachment {
public:
    struct Key {
        uint64_t font;
        std::array<float, 4> mtx;
        uint64_t glyph;  ///< the character code and the place within a pixel

        bool operator==(const Key&) const = default;
    };
    struct Bitmap {
        PixelBox box;
        std::vector<uint8_t> covers;
    };

    /// Null for a font that belongs to no document.
    static SharedGlyphBitmaps* Of(const Font& font);

    /// Null when nobody has drawn it.
    std::shared_ptr<const Bitmap> Find(const Key& key);
    void Add(const Key& key, const PixelBox& box, std::span<const uint8_t> covers);

private:
    struct Hash {
        size_t operator()(const Key& key) const;
    };
    /// Has a share of the glyphs, so that threads seldom meet.
    struct alignas(64) Shelf {
        std::mutex mutex;
        std::unordered_map<Key, std::shared_ptr<const Bitmap>, Hash> bitmaps;
    };

    Shelf& GetShelf(const Key& key) { return m_shelves[Hash()(key) % m_shelves.size()]; }

    std::array<Shelf, 61> m_shelves;
};

}  // namespace vnx::PDF
