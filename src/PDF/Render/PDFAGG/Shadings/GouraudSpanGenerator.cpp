/*
 * Turns the corner values of a triangle into a plane per byte, or a single plane for a table
 * entry, and evaluates it along spans. SetTriangle stores the value at the first corner, the steps
 * and the limits; it must have returned true before Generate is called for that triangle. Bytes
 * are handled in groups of four, one register each.
 */
#include "PDF/Render/PDFAGG/Shadings/GouraudSpanGenerator.h"

#include <emmintrin.h>

#include <cstring>

#include "Common/PlaneGeometry.h"
#include "PDF/Render/PDFAGG/Shadings/ShadingColorTable.h"

namespace vnx::PDF {

namespace {

__m128 LoadBytes(const uint8_t* bytes) {
    const __m128i zero = _mm_setzero_si128();
    return _mm_cvtepi32_ps(_mm_unpacklo_epi16(_mm_unpacklo_epi8(_mm_loadu_si32(bytes), zero), zero));
}

// Keeps the bits of the float as they are; the other three lanes are zero.
__m128 LoadEntry(const uint8_t* number) { return _mm_castsi128_ps(_mm_loadu_si32(number)); }

uint32_t RoundToBytes(__m128 values) {
    const __m128i words = _mm_packs_epi32(_mm_cvtps_epi32(values), _mm_setzero_si128());
    return _mm_cvtsi128_si32(_mm_packus_epi16(words, words));
}

}  // namespace

bool GouraudSpanGenerator::SetTriangle(const Corner& a, const Corner& b, const Corner& c) {
    const Point to_b = b.position - a.position, to_c = c.position - a.position;
    const double area = Cross(to_b, to_c);
    // NaN coordinates fail this test as well.
    if (!(std::abs(area) > 1e-12))
        return false;

    m_origin = a.position;
    // Dividing by the signed area makes both turning directions work. With corners at (0, 0), (10,
    // 0) and (0, 10) the area is 100 and along_c is (0, 0.1), so a byte of 0 at a and 200 at b
    // gains 20 per column.
    const Point along_b = 1 / area * to_b, along_c = 1 / area * to_c;
    const auto load = [this](const uint8_t* color) { return mp_table ? LoadEntry(color) : LoadBytes(color); };
    for (size_t i = 0; i < m_group_count; ++i) {
        const Float4 at_a = load(a.color + 4 * i), at_b = load(b.color + 4 * i), at_c = load(c.color + 4 * i);
        m_groups[i] = {.at_origin = at_a,
                       .per_column = (at_b - at_a) * float(along_c.y) - (at_c - at_a) * float(along_b.y),
                       .per_row = (at_c - at_a) * float(along_b.x) - (at_b - at_a) * float(along_c.x),
                       .least = _mm_min_ps(at_a, _mm_min_ps(at_b, at_c)),
                       .most = _mm_max_ps(at_a, _mm_max_ps(at_b, at_c))};
    }
    return true;
}

const uint8_t* GouraudSpanGenerator::Generate(uint8_t* scratch, int x, int y, int length) {
    const size_t pixel_size = m_pixel_size;
    const float columns = x + 0.5 - m_origin.x, rows = y + 0.5 - m_origin.y;
    if (mp_table)
        return GenerateFromTable(scratch, columns, rows, length);
    for (size_t i = 0; i < m_group_count; ++i) {
        const Group group = m_groups[i];
        // A pixel of 5 bytes has two groups, of 4 bytes and of 1; writing 4 in the second would
        // spill into the next pixel.
        const size_t size = std::min<size_t>(pixel_size - 4 * i, 4);
        const Float4 first = group.at_origin + group.per_column * columns + group.per_row * rows;
        uint8_t* out = scratch + 4 * i;
        for (int k = 0; k < length; ++k, out += pixel_size) {
            // Computed from the first pixel each time, so rounding errors don't add up.
            const Float4 value = first + group.per_column * float(k);
            const uint32_t bytes = RoundToBytes(_mm_min_ps(_mm_max_ps(value, group.least), group.most));
            if (size == 4) [[likely]]
                std::memcpy(out, &bytes, 4);
            else
                for (size_t j = 0; j < size; ++j)
                    out[j] = bytes >> 8 * j;
        }
    }
    return scratch;
}

const uint8_t* GouraudSpanGenerator::GenerateFromTable(uint8_t* scratch, float columns, float rows, int length) {
    const Group& group = m_groups[0];
    const float first = group.at_origin[0] + group.per_column[0] * columns + group.per_row[0] * rows;
    uint8_t* out = scratch;
    for (int k = 0; k < length; ++k, out += m_pixel_size) {
        const float entry = std::clamp(first + group.per_column[0] * k, group.least[0], group.most[0]);
        // Adding 0.5 before the cut rounds to the nearest entry: 6.4 gives 6 and 6.5 gives 7.
        std::memcpy(out, mp_table->Lookup(static_cast<int>(entry + 0.5f)), m_pixel_size);
    }
    return scratch;
}

}  // namespace vnx::PDF
