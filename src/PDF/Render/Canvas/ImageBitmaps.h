#pragma once

#include <deque>
#include <memory>

#include "Common/CancelFlag.h"
#include "PDF/Element.h"
#include "Platform/Bitmap.h"
#include "Platform/Canvas.h"

namespace vnx::PDF {

/// The colour of one side of a state, with that opacity. Not for patterns.
Platform::Canvas::Color ToCanvasColor(const GState::Paint& paint, double opacity);

/// Makes bitmaps of image elements, with their masks as alpha, and keeps those of the last image XObjects.
class ImageBitmaps {
public:
    /// Null when the image can't be converted, or the work was cancelled.
    std::shared_ptr<const Platform::Bitmap> Get(const Element& image, bool caching, const Common::CancelFlag* cancel);
    void Clear() { m_cache.clear(); }

private:
    /// A document that has changed may hold another image under the same number.
    struct Key {
        std::array<uint8_t, 16> document;
        uint64_t change_count;
        uint32_t obj_num;
        bool operator==(const Key&) const = default;
    };
    struct Entry {
        Key key;
        std::shared_ptr<const Platform::Bitmap> bitmap;
    };

    std::deque<Entry> m_cache;  // the oldest first
};

}  // namespace vnx::PDF
