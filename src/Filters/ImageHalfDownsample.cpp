#include "Filters/ImageHalfDownsample.h"

#include <algorithm>
#include <cstdlib>

#include "Filters/RowSize.h"

namespace vnx::Filters {

ImageHalfDownsample::ImageHalfDownsample(std::unique_ptr<Filter> source, int components, int width, int height,
                                         int64_t row_bytes, int shift)
    : ReadingFilter(std::move(source), 0),
      m_components(components),
      m_width(std::llabs(width)),
      m_rows_left(std::llabs(height)),
      m_shift(shift),
      m_row_bytes(RowSize(row_bytes < 0 ? -static_cast<uint64_t>(row_bytes) : row_bytes, 1, 8)) {
    VNX_CHECK(shift >= 0 && shift <= 24, "Bad image row");  // so that a column's sum fits
    m_column_sums.resize(RowSize(m_width, components, 8));
    m_row.resize(std::max(m_row_bytes, m_column_sums.size()));
    AllocateBuffer((((m_width - 1) >> shift) + 1) * m_components);
}

/// Adds up the next 2^shift rows. False when there are none.
bool ImageHalfDownsample::SumBand() {
    const size_t factor = size_t{1} << m_shift;
    if (m_rows_left == 0 || m_source.Peek() < 0)
        return false;

    std::ranges::fill(m_column_sums, 0);
    for (size_t y = 0; y < factor;) {
        std::fill(m_row.begin() + m_source.Read(m_row.data(), m_row_bytes), m_row.end(), 0);
        const bool is_last = --m_rows_left == 0 || (m_repeats_missing_rows && m_source.Peek() < 0);
        const uint32_t weight = is_last ? factor - y : 1;
        std::ranges::transform(m_column_sums, m_row, m_column_sums.begin(),
                               [weight](uint32_t sum, uint8_t sample) { return sum + sample * weight; });
        y += weight;
    }
    return true;
}

size_t ImageHalfDownsample::Process() {
    if (!SumBand())
        return 0;
    const size_t factor = size_t{1} << m_shift, components = m_components, width = m_width;
    const int sum_shift = 2 * m_shift;
    const uint32_t* const sums = m_column_sums.data();
    uint8_t* out = Buffer().data();
    for (size_t x = 0; x < width; x += factor) {
        const size_t columns = std::min(factor, width - x);
        for (size_t c = 0; c < components; ++c) {
            uint64_t sum = (factor - columns) * sums[(width - 1) * components + c];
            for (size_t k = 0; k < columns; ++k)
                sum += sums[(x + k) * components + c];
            *out++ = static_cast<uint8_t>(sum >> sum_shift);
        }
    }
    return Buffer().size();
}

}  // namespace vnx::Filters
