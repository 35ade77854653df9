/*
 * Serves image data row by row from a filter's window, and unpacks the samples of such rows. A row
 * that lies whole in the window is lent and consumed only by the next Next() or Release(), so
 * nobody may move the source on in between. A row split over several windows is gathered in m_row
 * instead.
 */
#include "PDF/Image/Converters/SampleRows.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "Common/ExtractBits.h"
#include "Common/PackedSamples.h"
#include "Filters/Filter.h"
#include "PDF/Image/ImageGeometry.h"

namespace vnx::PDF {

namespace {

/// For each byte, the samples in it.
template <int bits, bool scale>
constexpr auto e_samples_of_byte = [] {
    constexpr int max_sample = (1 << bits) - 1;
    std::array<std::array<uint8_t, 8 / bits>, 256> table = {};
    // The first sample sits in the highest bits: at 4 bits, 0xA5 gives 10 and 5, or 170 and 85
    // when scaled.
    for (int byte = 0; byte < 256; ++byte)
        for (int i = 0; i < 8 / bits; ++i)
            table[byte][i] = (byte >> (8 - bits - i * bits) & max_sample) * (scale ? 255 / max_sample : 1);
    return table;
}();

template <int bits>
void UnpackBytes(const uint8_t* row, size_t count, bool scale, uint8_t* out) {
    constexpr size_t per_byte = 8 / bits;
    const auto& table = scale ? e_samples_of_byte<bits, true> : e_samples_of_byte<bits, false>;
    for (; count >= per_byte; count -= per_byte, out += per_byte)
        std::memcpy(out, table[*row++].data(), per_byte);
    // A last byte used in part gives only the samples asked for, so padding never reaches `out`.
    if (count)
        std::memcpy(out, table[*row].data(), count);
}

}  // namespace

SampleRows::SampleRows(Filters::Filter& source, int width, int components, int bits_per_sample)
    : m_source(source), m_bits(bits_per_sample) {
    const ImageGeometry geometry(width, 1, components, bits_per_sample);
    m_row_samples = geometry.GetRowSamples();
    m_row_bytes = geometry.GetRowBytes();
}

bool SampleRows::HasKnownDepth() const { return Common::IsSampleDepth(m_bits); }

void SampleRows::Release() {
    // The count is zeroed as it is consumed, so a second call does nothing.
    if (m_lent)
        m_source.Consume(std::exchange(m_lent, 0));
}

std::span<const uint8_t> SampleRows::Next() {
    Release();
    m_row.clear();
    while (m_row.size() < m_row_bytes) {
        const size_t count = std::min(m_source.Size(), m_row_bytes - m_row.size());
        if (count == 0)
            break;
        const uint8_t* window = m_source.Begin();
        // This can hold only while m_row is still empty, so no gathered bytes are lost by lending
        // the window.
        if (count == m_row_bytes)
            return {window, m_lent = count};
        m_row.insert(m_row.end(), window, window + count);
        m_source.Consume(count);
    }
    return m_row;
}

size_t SampleRows::CountSamples(std::span<const uint8_t> row) const {
    // A full row leaves its padding out: ten 1-bit samples fill 2 bytes but count as 10, not 16. A
    // cut-off row of 1 byte counts 8.
    return row.size() == m_row_bytes && !row.empty() ? m_row_samples : row.size() * 8 / std::max(m_bits, 1);
}

void SampleRows::Unpack(const uint8_t* row, size_t count, bool scale, uint8_t* out) const {
    switch (m_bits) {
        case 1:
            return UnpackBytes<1>(row, count, scale, out);
        case 2:
            return UnpackBytes<2>(row, count, scale, out);
        case 4:
            return UnpackBytes<4>(row, count, scale, out);
        case 8:
            std::copy_n(row, count, out);
            return;
        case 16:
            // Samples of 16 bits have their high byte first, so the even offsets are taken.
            for (size_t i = 0; i < count; ++i)
                out[i] = row[2 * i];
    }
}

uint32_t SampleRows::GetSample(const uint8_t* row, size_t index) const {
    return Common::ExtractBits(row, index * m_bits, m_bits);
}

}  // namespace vnx::PDF
