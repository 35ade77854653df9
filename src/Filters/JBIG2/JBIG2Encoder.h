#pragma once

#include <map>
#include <vector>

#include "Filters/JBIG2/BilevelImage.h"

namespace vnx::Filters {

/// Encodes pages as embedded JBIG2 streams (ITU-T T.88), without loss. A shape that occurs often enough, pixel for
/// pixel, is stored once for all pages; everything else is coded where it stands. Shapes that are merely alike are
/// never shared: that turns a scanned 6 into an 8.
class JBIG2Encoder {
public:
    void AddPage(BilevelImage image);

    /// Call it once, after the last page was added. Empty when no shape is worth sharing.
    std::vector<uint8_t> EncodeGlobals();
    /// After that, once for each page.
    std::vector<uint8_t> EncodePage(size_t index);

private:
    struct Use {
        uint32_t count = 0;
        int32_t symbol_id = -1;  ///< In the dictionary, if it goes there.
    };
    using Shapes = std::map<BilevelImage, Use>;

    /// Connected black pixels.
    struct Instance {
        int left, top;
        Shapes::const_iterator shape;

        int GetBottom() const { return top + shape->first.height - 1; }
    };
    struct Page {
        int width, height;
        std::vector<Instance> instances;
        std::vector<bool> large_shapes;  ///< Pixels; in bits, as all pages of a batch wait here.
    };

    std::vector<uint8_t> EncodeTextRegion(const Page& page, std::vector<Instance> instances) const;

    Shapes m_shapes;
    std::vector<Page> m_pages;
    uint32_t m_symbol_count = 0;
};

}  // namespace vnx::Filters
