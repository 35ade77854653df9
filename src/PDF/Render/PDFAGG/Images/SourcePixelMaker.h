#pragma once

#include <vector>

#include "PDF/Image/Levels/CachedImage.h"

namespace vnx::PDF {

/// Turns the pixels of a cached image into source pixels of the compositor (see `SpanColor`).
class SourcePixelMaker {
public:
    /// A source pixel has its alpha after `channels` bytes.
    SourcePixelMaker(const CachedImage& image, int channels);

    size_t GetPixelSize() const { return m_channels + 1; }
    void Make(const uint8_t* pixels, int count, uint8_t* out) const;

private:
    void MakeFromLayout(const uint8_t* pixels, int count, uint8_t* out) const;

    const PixelLayout m_layout;
    const bool m_has_alpha;
    const int m_channels;
    std::vector<uint8_t> m_table;  ///< For an image with a ramp: the source pixel of each value.
};

}  // namespace vnx::PDF
