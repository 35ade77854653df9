#pragma once

#include <cstddef>
#include <cstdint>

#include "Common/PackedSamples.h"

namespace vnx::PDF {

/// The sizes of a raster whose numbers came from a file. What was constructed can be multiplied without fear.
class ImageGeometry {
public:
    /// Throws for a negative number and for an image beyond the limits. An empty image is accepted.
    ImageGeometry(int64_t width, int64_t height, int64_t components, int64_t bits_per_component);

    int GetWidth() const { return m_width; }
    int GetHeight() const { return m_height; }
    size_t GetPixelCount() const { return size_t(m_width) * m_height; }
    size_t GetRowSamples() const { return size_t(m_width) * m_components; }
    /// A row is padded to a whole byte.
    size_t GetRowBytes() const { return Common::PackedSize(GetRowSamples(), m_bits_per_component); }
    size_t GetDataSize() const { return GetRowBytes() * m_height; }

private:
    int m_width, m_height, m_components, m_bits_per_component;
};

struct RasterSize {
    uint32_t width, height;
    uint32_t dpi;  ///< what the limits have left of the resolution
};

/// Of a picture of a region whose sides are given in points. It has at least one pixel, no side of more than 32,768,
/// and not many more than `max_pixels`.
RasterSize ComputeRasterSize(double width, double height, uint32_t dpi, uint64_t max_pixels = UINT64_MAX);

}  // namespace vnx::PDF
