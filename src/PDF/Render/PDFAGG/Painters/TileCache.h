#pragma once

#include <list>
#include <memory>

#include "Common/Matrix2D.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/Render/PDFAGG/Compositor/PixelStore.h"

namespace vnx::PDF {

/// The pattern tiles of one rasterization that were used last: maps and charts fill many shapes with few patterns.
class TileCache {
public:
    /// Of all tiles together.
    static constexpr size_t e_max_pixels = 4 << 20;

    struct Key {
        SDF::Obj* pattern;
        int width, height;  ///< of the tile; 0 for cells that lie on the device grid
        int components;
        Common::Matrix2D to_tile;  ///< from pattern space
        ColorSpace space;          ///< with `color`, what an uncoloured pattern is painted in
        ColorPt color;

        bool operator==(const Key&) const = default;
    };

    /// Null when it is not there.
    std::shared_ptr<const PixelStore> Find(const Key& key);
    /// In place of the tile that the key had. What is too large to be kept lives as long as the result.
    std::shared_ptr<const PixelStore> Add(const Key& key, PixelStore tile);

private:
    struct Entry {
        Key key;
        std::shared_ptr<const PixelStore> tile;
    };

    void Remove(std::list<Entry>::iterator entry);

    std::list<Entry> m_entries;  // the most recent first
    size_t m_pixel_count = 0;
};

}  // namespace vnx::PDF
