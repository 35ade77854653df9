#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace vnx::Filters {
class Filter;
}

namespace vnx::PDF {

/// Cuts image data into rows of packed samples. A row that lies whole in the source's window is not copied.
class SampleRows {
public:
    SampleRows(Filters::Filter& source, int width, int components, int bits_per_sample);

    /// 1, 2, 4, 8 or 16.
    bool HasKnownDepth() const;
    int GetBitsPerSample() const { return m_bits; }
    size_t GetRowSamples() const { return m_row_samples; }

    /// Good until the next call. Short, then empty, at the end of the data.
    std::span<const uint8_t> Next();

    /// Tells the source that the last row was read.
    void Release();

    /// How many whole samples a row from Next() holds.
    size_t CountSamples(std::span<const uint8_t> row) const;

    /// The first `count` samples of a row, a byte each: see ImageByteNormalizer.
    void Unpack(const uint8_t* row, size_t count, bool scale, uint8_t* out) const;

    /// One sample of a row, with all its bits.
    uint32_t GetSample(const uint8_t* row, size_t index) const;

private:
    Filters::Filter& m_source;
    int m_bits;
    size_t m_row_samples, m_row_bytes;
    size_t m_lent = 0;  // bytes of the source's window that the last row still stands in
    std::vector<uint8_t> m_row;
};

}  // namespace vnx::PDF
