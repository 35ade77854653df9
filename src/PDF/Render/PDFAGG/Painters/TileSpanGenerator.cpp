/*
 * Fills spans with bilinear samples of a tile that repeats in both directions. Generate maps the
 * centre of a span's first pixel into the tile and steps on from there in fixed point. Where an
 * upright tile recurs down the area, long spans are mixed from two rows that were sampled over the
 * area's whole width on first use and then kept, so Generate changes the generator's state.
 */
#include "PDF/Render/PDFAGG/Painters/TileSpanGenerator.h"

#include <emmintrin.h>

#include <cmath>
#include <cstring>

#include "Common/Numeric.h"

namespace vnx::PDF {
namespace {

constexpr size_t e_max_stretched_pixels = 1 << 20;

/// A position along one side of a tile, with 32 bits of fraction, that starts again at the end.
class WrappedPosition {
public:
    // The added half of a 256th makes GetFraction, which truncates, round to the nearest weight:
    // in a tile of 3, a start of 2.999 becomes 3.00095 and wraps to index 0 with fraction 0. A
    // negative step wraps too: -1 in a tile of 10 becomes 9, which lands on the same index.
    WrappedPosition(double start, double step, int size)
        : m_size(size), m_period(int64_t{size} << 32), m_value(Wrap(start + 0.5 / 256)), m_step(Wrap(step)) {}

    int GetIndex() const { return static_cast<int>(m_value >> 32); }
    int GetNextIndex() const { return GetIndex() + 1 == m_size ? 0 : GetIndex() + 1; }
    /// The weight of the next index, in 256ths.
    uint32_t GetFraction() const { return (m_value >> 24) & 255; }

    /// Whether it stays on one index and takes nothing of the next.
    bool IsFixed() const { return m_step == 0 && GetFraction() == 0; }

    void Advance() {
        // Value and step are both below the period, so their sum is below two periods and one
        // subtraction is enough.
        m_value += m_step;
        m_value -= m_value >= m_period ? m_period : 0;
    }

private:
    int64_t Wrap(double position) const {
        const double within = position - std::floor(position / m_size) * m_size;
        // A tiny negative position can round up to exactly `m_size` in the line above. The clamp
        // keeps the index inside the tile even then.
        return std::clamp<int64_t>(Common::SaturateCast<int64_t>(within * 0x1p32), 0, m_period - 1);
    }

    int m_size;
    int64_t m_period, m_value, m_step;
};

uint8_t Mix(uint8_t a, uint8_t b, uint16_t weight_of_b) {
    // The weights add up to 256, and 128 rounds. The largest sum, 255 * 256 + 128 = 65408, still
    // fits 16 bits.
    return static_cast<uint16_t>(a * static_cast<uint16_t>(256 - weight_of_b) + b * weight_of_b + 128) >> 8;
}

/// The same for eight values of 16 bits.
__m128i Mix(__m128i a, __m128i b, __m128i weights_of_b) {
    // The product may wrap around or be negative, but the final sum is that of the scalar Mix and
    // fits 16 bits, so it comes out right. For a = 200, b = 100 and weight 64: 51200 + 128 - 6400
    // = 44928, and shifted that is 175.
    const __m128i change = _mm_mullo_epi16(_mm_sub_epi16(b, a), weights_of_b);
    return _mm_srli_epi16(_mm_add_epi16(_mm_add_epi16(_mm_slli_epi16(a, 8), _mm_set1_epi16(128)), change), 8);
}

__m128i Mix(__m128i a, __m128i b, uint32_t weight_of_b) {
    return Mix(a, b, _mm_set1_epi16(static_cast<int16_t>(weight_of_b)));
}

/// Four bytes from each of two places, in 16 bits each.
__m128i LoadPair(const uint8_t* first, const uint8_t* second) {
    return _mm_unpacklo_epi8(_mm_unpacklo_epi32(_mm_loadu_si32(first), _mm_loadu_si32(second)), _mm_setzero_si128());
}

template <int components>
void SamplePixels(const PixelBuffer tile, WrappedPosition u, WrappedPosition v, uint8_t* out, int length) {
    for (int i = 0; i < length; ++i, out += components, u.Advance(), v.Advance()) {
        const uint8_t* upper = tile.first_row + v.GetIndex() * tile.stride;
        const uint8_t* lower = tile.first_row + v.GetNextIndex() * tile.stride;
        const int left = u.GetIndex() * components, right = u.GetNextIndex() * components;

        if constexpr (components >= 4) {
            // The low half holds the upper row and the high half the lower one, both already mixed
            // from left to right. The next step brings the high half down and mixes the two by the
            // vertical weight.
            const __m128i rows =
                Mix(LoadPair(upper + left, lower + left), LoadPair(upper + right, lower + right), u.GetFraction());
            const __m128i mixed = Mix(rows, _mm_unpackhi_epi64(rows, rows), v.GetFraction());
            _mm_storeu_si32(out, _mm_packus_epi16(mixed, mixed));
        }
        // With five components only the last is left to do here, with four none, and with two
        // both.
        for (int k = components >= 4 ? 4 : 0; k < components; ++k)
            out[k] = Mix(Mix(upper[left + k], upper[right + k], u.GetFraction()),
                         Mix(lower[left + k], lower[right + k], u.GetFraction()), v.GetFraction());
    }
}

/// Pixels of four bytes from a single row, two at a time.
void SampleRow(const uint8_t* row, WrappedPosition u, uint8_t* out, int length) {
    // With an odd length the last round still samples a second pixel, which is harmless to read
    // because the position wraps, but only four bytes are stored.
    for (int i = 0; i < length; i += 2, out += 8) {
        const int left = u.GetIndex() * 4, right = u.GetNextIndex() * 4;
        const __m128i weight = _mm_set1_epi16(static_cast<int16_t>(u.GetFraction()));
        u.Advance();
        const __m128i next_weight = _mm_set1_epi16(static_cast<int16_t>(u.GetFraction()));
        const __m128i mixed =
            Mix(LoadPair(row + left, row + u.GetIndex() * 4), LoadPair(row + right, row + u.GetNextIndex() * 4),
                _mm_unpacklo_epi64(weight, next_weight));
        u.Advance();
        const __m128i bytes = _mm_packus_epi16(mixed, mixed);
        if (i + 1 < length)
            _mm_storeu_si64(out, bytes);
        else
            _mm_storeu_si32(out, bytes);
    }
}

void Sample(const PixelBuffer& tile, const WrappedPosition& u, const WrappedPosition& v, uint8_t* out, int length) {
    // A fixed v gives the lower row no weight, so one row is enough.
    if (tile.components == 4 && v.IsFixed())
        return SampleRow(tile.first_row + v.GetIndex() * tile.stride, u, out, length);
    const auto sample = tile.components == 4   ? SamplePixels<4>
                        : tile.components == 5 ? SamplePixels<5>
                                               : SamplePixels<2>;
    sample(tile, u, v, out, length);
}

void MixRows(const uint8_t* upper, const uint8_t* lower, uint16_t weight_of_lower, size_t size,
             uint8_t* __restrict out) {
    for (size_t i = 0; i < size; ++i)
        out[i] = Mix(upper[i], lower[i], weight_of_lower);
}

}  // namespace

TileSpanGenerator::TileSpanGenerator(const PixelBuffer& tile, const Common::Matrix2D& device_to_tile,
                                     const PixelBox& area)
    : m_tile(tile), m_device_to_tile(device_to_tile), m_area(area) {
    const int rows = tile.box.Height();
    // With `m_b` zero a span stays at one height in the tile, and with `m_c` zero its columns
    // don't depend on y, so a stretched row serves every y. A tile of 100 rows under an area 500
    // wide takes 50000 pixels, within the limit, and is stretched once the area is more than 200
    // high.
    if (device_to_tile.m_b == 0 && device_to_tile.m_c == 0 && area.Height() > 2 * rows &&
        size_t(rows) * area.Width() <= e_max_stretched_pixels)
        m_stretched_rows.resize(rows);
}

const uint8_t* TileSpanGenerator::GetStretchedRow(int row, int x) {
    std::vector<uint8_t>& pixels = m_stretched_rows[row];
    // Empty means not sampled yet. Only the inner vector grows here, so a pointer to another row,
    // as Generate holds when it asks for two, stays valid.
    if (pixels.empty()) {
        pixels.resize(size_t(m_area.Width()) * m_tile.components);
        const double start = m_device_to_tile.Mult(Point{m_area.x1 + 0.5, 0}).x;
        Sample(m_tile, WrappedPosition(start - 0.5, m_device_to_tile.m_a, m_tile.box.Width()),
               WrappedPosition(row, 0, m_tile.box.Height()), pixels.data(), m_area.Width());
    }
    return &pixels[size_t(x - m_area.x1) * m_tile.components];
}

const uint8_t* TileSpanGenerator::Generate(uint8_t* scratch, int x, int y, int length) {
    const Point start = m_device_to_tile.Mult(Point{x + 0.5, y + 0.5});
    // Samples lie at the centres of tile pixels, hence the half taken off: under an identity
    // matrix x = 3 maps to 3.5 and then to 3, which copies pixel 3 unmixed.
    const WrappedPosition u(start.x - 0.5, m_device_to_tile.m_a, m_tile.box.Width());
    const WrappedPosition v(start.y - 0.5, m_device_to_tile.m_b, m_tile.box.Height());
    // A stretched row costs the area's whole width at first use. In an area 400 wide, spans
    // shorter than 100 are therefore sampled directly.
    if (m_stretched_rows.empty() || length < m_area.Width() / 4)
        Sample(m_tile, u, v, scratch, length);
    else
        MixRows(GetStretchedRow(v.GetIndex(), x), GetStretchedRow(v.GetNextIndex(), x), v.GetFraction(),
                size_t(length) * m_tile.components, scratch);
    return scratch;
}

}  // namespace vnx::PDF
