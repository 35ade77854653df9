#pragma once

#include <vector>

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
    /// The box of `tile` begins at (0, 0). Only pixels of `area` may be asked for.
    TileSpanGenerator(const PixelBuffer& tile, const Common::Matrix2D& device_to_tile, const PixelBox& area);

    const uint8_t* Generate(uint8_t* scratch, int x, int y, int length) override;

private:
    const uint8_t* GetStretchedRow(int row, int x);

    PixelBuffer m_tile;
    Common::Matrix2D m_device_to_tile;
    PixelBox m_area;
    /// Where an upright tile comes several times below itself: its rows, each repeated over the area's width.
    std::vector<std::vector<uint8_t>> m_stretched_rows;
};

}  // namespace vnx::PDF
