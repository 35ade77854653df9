#pragma once

#include <memory>

#include "PDF/Geometry/DeviceGeometry.h"

namespace vnx::PDF {

/// A run of covered pixels in a row. Their coverages are `covers` or, when that is null, all `cover`.
struct CoverSpan {
    int x, length;
    const uint8_t* covers;
    uint8_t cover;
};

/// The runs of one row, from left to right.
struct CoverRow {
    int y = 0;
    std::span<const CoverSpan> spans;
};

/// Maps the covered fraction of a pixel to the coverage that is painted.
using CoverageTable = std::array<uint8_t, 256>;

/// Turns polygons in device pixels into rows of anti-aliased coverage. Points that are not finite are left out.
/// However many edges a shape has, its memory stays within some bytes for each pixel of the clip box.
class ScanConverter {
public:
    enum FillRule { e_non_zero, e_even_odd };

    ScanConverter();
    ~ScanConverter();

    /// Drops the shape. The next one is cut to `clip_box`.
    void Reset(const CommonRect& clip_box, FillRule rule = e_non_zero);
    const CommonRect& GetClipBox() const;

    /// Null stands for the identity. The table is not copied, and outlasts `Reset`.
    void SetCoverageTable(const CoverageTable* table);
    const CoverageTable* GetCoverageTable() const;

    /// A polygon is closed by the next `MoveTo` and when the shape is swept.
    void MoveTo(double x, double y);
    void LineTo(double x, double y);
    void ClosePolygon();
    void AddQuad(const Quad& quad);

    /// How often its edges have crossed a pixel: a measure of the work.
    uint64_t GetCellCount() const;

    /// Ends the shape and goes to its first row; a shape can be swept many times. Returns a box around its pixels.
    PixelBox Rewind();
    /// The next row that has any coverage, good until the next call; false after the last.
    bool NextRow(CoverRow& row);

private:
    struct Impl;
    std::unique_ptr<Impl> mp_impl;
};

}  // namespace vnx::PDF
