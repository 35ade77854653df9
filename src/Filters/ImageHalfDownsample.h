#pragma once

#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// Shrinks 8-bit samples by 2^shift in both directions, a row at a time, by averaging boxes.
/// At the right and the lower edge the last pixel is repeated; rows that the source lacks count as 0.
class VNX_API ImageHalfDownsample : public ReadingFilter {
public:
    /// The signs of the sizes are ignored.
    ImageHalfDownsample(std::unique_ptr<Filter> source, int components, int width, int height, int64_t row_bytes,
                        int shift);

    const char* GetName() const override { return "ImageHalfDownsample"; }

protected:
    size_t Process() override;

    /// Whether a band that the source cuts short is completed with its last row rather than with zeros.
    bool m_repeats_missing_rows = false;

private:
    bool SumBand();

    size_t m_components;
    size_t m_width;
    size_t m_rows_left;
    int m_shift;
    size_t m_row_bytes;
    std::vector<uint8_t> m_row;
    std::vector<uint32_t> m_column_sums;
};

/// Halves a gray image.
class VNX_API ImageHalfDownsampleGrayscale : public ImageHalfDownsample {
public:
    ImageHalfDownsampleGrayscale(std::unique_ptr<Filter> source, int width, int height, int64_t row_bytes)
        : ImageHalfDownsample(std::move(source), 1, width, height, row_bytes, 1) {
        m_repeats_missing_rows = true;
    }

    const char* GetName() const override { return "ImageHalfDownsampleGrayscale"; }
};

}  // namespace vnx::Filters
