#pragma once

#include "PDF/Render/PDFAGG/Surface.h"

namespace vnx::PDF {

/// Lends the pixels of a buffer that lies on the device grid and covers all that is painted.
class TileCopySpanGenerator final : public SpanGenerator {
public:
    explicit TileCopySpanGenerator(const PixelBuffer& tile) : m_tile(tile) {}

    const uint8_t* Generate(uint8_t*, int x, int y, int) override { return m_tile.At(x, y); }

private:
    PixelBuffer m_tile;
};

/// Repeats a tile over the plane, and samples it bilinearly.
class TileSpanGenerator final : public SpanGenerator {
public:
    /// The box of `tile` begins at (0, 0).
    TileSpanGenerator(const PixelBuffer& tile, const Common::Matrix2D& device_to_tile)
        : m_tile(tile), m_device_to_tile(device_to_tile) {}

    const uint8_t* Generate(uint8_t* scratch, int x, int y, int length) override;

private:
    PixelBuffer m_tile;
    Common::Matrix2D m_device_to_tile;
};

}  // namespace vnx::PDF
