#pragma once

#include <array>

#include "PDF/Render/PDFAGG/Surface.h"

namespace vnx::PDF {

class ShadingColorTable;

/// Blends the source pixels at the corners of a triangle linearly, each byte by itself, or looks colours up by a
/// blended parameter. A pixel whose centre lies just outside the triangle gets no value that lies outside those of the
/// corners.
class GouraudSpanGenerator final : public SpanGenerator {
public:
    struct Corner {
        Point position;        ///< in pixels
        const uint8_t* color;  ///< with a table: a float that is an entry of it
    };

    /// `table` may be null.
    GouraudSpanGenerator(size_t pixel_size, ShadingColorTable* table)
        : mp_table(table), m_group_count(table ? 1 : (pixel_size + 3) / 4), m_pixel_size(pixel_size) {}

    /// Up to 3 bytes behind each colour are read too. False for a triangle without area.
    bool SetTriangle(const Corner& a, const Corner& b, const Corner& c);

    /// Writes no byte beyond the pixels.
    const uint8_t* Generate(uint8_t* scratch, int x, int y, int length) override;

private:
    const uint8_t* GenerateFromTable(uint8_t* scratch, float columns, float rows, int length);

    using Float4 = float __attribute__((vector_size(16)));

    /// Four bytes of the pixels, side by side in a vector register.
    struct Group {
        Float4 at_origin, per_column, per_row, least, most;
    };

    ShadingColorTable* mp_table;
    std::array<Group, (sizeof(SpanColor) + 3) / 4> m_groups;
    size_t m_group_count, m_pixel_size;
    Point m_origin;
};

}  // namespace vnx::PDF
