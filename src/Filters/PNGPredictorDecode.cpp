/*
 * Restores PNG rows from a source in which a predictor byte precedes each row. Process fills a
 * window of whole rows, reading each one into place and adding its prediction from the row just
 * before it in memory. For that, the last row of a window is kept in front of the next.
 * UndoPredictor picks the formula, and AddPrediction applies it with a loop suited to the pixel
 * size.
 */
#include "Filters/PNGPredictorDecode.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>

#include "Filters/PNGPredictor.h"
#include "Filters/RowSize.h"

namespace vnx::Filters {
namespace {

/// Loads may reach this far beyond a row.
constexpr size_t e_slack = 8;

/// The components of one pixel, side by side in a register.
using Pixel = int16_t __attribute__((vector_size(16)));

// Reads eight bytes whatever the pixel size, and widens them to 16 bits so that sums of two bytes
// fit.
Pixel Load(const uint8_t* bytes) { return Pixel(_mm_unpacklo_epi8(_mm_loadu_si64(bytes), __m128i{})); }

/// Each pixel waits for its left neighbour, so that one stays in a register. Returns the bytes done.
template <size_t pixel_size, class Predict>
size_t AddByPixel(uint8_t* row, const uint8_t* above_row, size_t size, Predict predict) {
    Pixel left{}, corner{};
    size_t i = 0;
    for (; i + pixel_size <= size; i += pixel_size) {
        const Pixel above = Load(above_row + i);
        // The mask wraps the sum modulo 256, as 200 + 100 gives 44. Without it, the packing below
        // would saturate to 255.
        left = (Load(row + i) + predict(left, above, corner)) & 0xFF;
        corner = above;
        const int64_t packed = _mm_cvtsi128_si64(_mm_packus_epi16(__m128i(left), __m128i(left)));
        // Stores just this pixel, since the other loaded bytes belong to pixels still to be
        // decoded.
        std::memcpy(row + i, &packed, pixel_size);
    }
    return i;
}

template <class Predict>
void AddPrediction(uint8_t* row, const uint8_t* above, size_t size, size_t pixel_size, Predict predict) {
    size_t i = 0;
    if (pixel_size == 3) {
        i = AddByPixel<3>(row, above, size, predict);
    } else if (pixel_size == 4) {
        i = AddByPixel<4>(row, above, size, predict);
    } else if (pixel_size == 1) {
        for (int left = 0, corner = 0; i < size; corner = above[i++])
            row[i] = left = (row[i] + predict(left, int{above[i]}, corner)) & 0xFF;
    }
    // The first pixel has no left neighbour. This serves the other pixel sizes, and a row cut off
    // within its first pixel.
    for (; i < std::min(size, pixel_size); ++i)
        row[i] += predict(0, int{above[i]}, 0);
    // Also finishes a row that ends within a pixel, from where AddByPixel stopped.
    for (; i < size; ++i)
        row[i] += predict(int{row[i - pixel_size]}, int{above[i]}, int{above[i - pixel_size]});
}

void UndoPredictor(int predictor, uint8_t* __restrict row, const uint8_t* __restrict above, size_t size,
                   size_t pixel_size) {
    // A value without a case leaves the row as it was read.
    switch (predictor) {
        case e_png_sub:
            return AddPrediction(row, above, size, pixel_size, [](auto left, auto, auto) { return left; });
        case e_png_up:
            for (size_t i = 0; i < size; ++i)
                row[i] += above[i];
            return;
        case e_png_average:
            return AddPrediction(row, above, size, pixel_size,
                                 [](auto left, auto up, auto) { return (left + up) >> 1; });
        case e_png_paeth:
            return AddPrediction(row, above, size, pixel_size, [](auto... neighbours) { return Paeth(neighbours...); });
    }
}

}  // namespace

PNGPredictorDecode::PNGPredictorDecode(std::unique_ptr<Filter> source, int columns, int colors, int bpc)
    : ReadingFilter(std::move(source), 0),
      m_row_length(RowSize(columns, colors, bpc)),
      m_pixel_size(RowSize(1, colors, bpc)) {
    const size_t window_size = std::max<size_t>(e_default_size / m_row_length, 1) * m_row_length;
    // The resize zeroes the bytes, so the first row is predicted from a row of zeros.
    m_rows.resize(m_row_length + window_size + e_slack);
    UseBuffer({m_rows.data() + m_row_length, window_size});
}

size_t PNGPredictorDecode::Process() {
    // The window starts one row into m_rows, so its last row starts at m_delivered: with rows of
    // 100 bytes and 400 delivered, at byte 400. On the first call, this moves nothing.
    std::memmove(m_rows.data(), m_rows.data() + m_delivered, m_row_length);
    size_t size = 0;
    while (size < Buffer().size()) {
        uint8_t* const row = Buffer().data() + size;
        const int predictor = m_source.Get();
        const size_t count = m_source.Read(row, m_row_length);
        UndoPredictor(predictor, row, row - m_row_length, count, m_pixel_size);
        size += count;
        if (count < m_row_length)
            break;
    }
    return m_delivered = size;
}

}  // namespace vnx::Filters
